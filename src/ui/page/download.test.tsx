import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { DownloadStatus } from "./DownloadStatus";
import { useDownload } from "./useDownload";

afterEach(cleanup);

function Export({
  download,
  told,
}: {
  download: (signal: AbortSignal) => Promise<void>;
  told: (result: unknown) => void;
}) {
  const file = useDownload();

  return (
    <>
      <button type="button" disabled={file.isRunning} onClick={() => void file.run(download).then(told, told)}>
        CSV
      </button>
      <DownloadStatus download={file} />
    </>
  );
}

const untilStopped = (signal: AbortSignal) =>
  new Promise<void>((_resolve, reject) => signal.addEventListener("abort", () => reject(new Error("aborted"))));

it("says that a long file is on its way, and calls it off without calling that a failure", async () => {
  const told = vi.fn();
  render(<Export download={untilStopped} told={told} />);
  fireEvent.click(screen.getByText("CSV"));
  // The button does not appear at once: a second tap on "CSV" would press it.
  expect(screen.queryByText("Annuler l'export")).toBeNull();
  expect(screen.getByText("CSV")).toHaveProperty("disabled", true);
  fireEvent.click(await screen.findByText("Annuler l'export"));
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(false));
  expect(screen.getByText("CSV")).toHaveProperty("disabled", false);
  expect(screen.queryByText("Annuler l'export")).toBeNull();
});

it("leaves a failure to whoever asked", async () => {
  const told = vi.fn();
  render(<Export download={() => Promise.reject(new Error("down"))} told={told} />);
  fireEvent.click(screen.getByText("CSV"));
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(new Error("down")));
});
