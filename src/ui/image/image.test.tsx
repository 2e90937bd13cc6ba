import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { clampOffset, cropGeometry } from "./cropGeometry";
import { croppedFileName } from "./cropImage";
import { dataUrlToPhotoFile } from "./currentPhoto";
import { ImageUpload } from "./ImageUpload";

afterEach(cleanup);

it("lets a picture move as far as it covers the frame", () => {
  const photo = { width: 4000, height: 3000 };

  const limits = (zoom: number) => {
    const { maxX, maxY } = cropGeometry(320, photo, zoom);
    return [maxX.toFixed(2), maxY.toFixed(2)];
  };

  expect([limits(1), limits(2)]).toEqual([
    ["53.33", "0.00"],
    ["266.67", "160.00"],
  ]);
  const { x, y } = clampOffset({ x: -900, y: 40 }, cropGeometry(320, photo, 1));
  expect([x.toFixed(2), y]).toEqual(["-53.33", 0]);
});

it.each([
  ["burger.png", "burger-recadre.webp"],
  ["burger-preview.jpg", "burger-preview-recadre.webp"],
  [".png", "image-recadre.webp"],
])("names the crop of %s %s", (name, expected) => expect(croppedFileName(name, "webp")).toBe(expected));

describe("a photo kept on the device", () => {
  it.each([
    ["data:image/webp;base64,aMOpIQ==", "photo-actuelle.webp", "image/webp", "hé!"],
    ["data:,h%C3%A9!", "photo-actuelle.png", "image/png", "hé!"],
  ])("reads %s", async (url, name, type, text) => {
    const file = dataUrlToPhotoFile(url);
    expect([file.name, file.type, await file.text()]).toEqual([name, type, text]);
  });
  it.each(["data:image/png;base64", "data:image/png;base64,%%%", "uploads/a.png"])("refuses %s", (url) => {
    expect(() => dataUrlToPhotoFile(url)).toThrow("Photo actuelle invalide.");
  });
});

describe("the image field", () => {
  const picker = (container: HTMLElement) => container.querySelector("input[type=file]") as HTMLInputElement;
  const client = { post: vi.fn(async () => ({ data: { url: "uploads/new.png" } })) };

  it("refuses a file that is no picture, and opens no dialog", async () => {
    const { container } = render(<ImageUpload value={null} onChange={vi.fn()} client={client} />);
    fireEvent.change(picker(container), {
      target: { files: [new File(["x"], "carte.pdf", { type: "application/pdf" })] },
    });
    await screen.findByText(/^Format non supporte/);
    expect(screen.queryByRole("dialog")).toBeNull();
  });

  it("uploads a picture that cannot be shown, and is busy until then", async () => {
    const onChange = vi.fn();
    const busy: boolean[] = [];
    const { container } = render(
      <ImageUpload
        value={null}
        onChange={onChange}
        client={client}
        onUploadingChange={(uploading) => busy.push(uploading)}
      />,
    );
    const file = new File(["x"], "photo.avif", { type: "image/avif" });
    fireEvent.change(picker(container), { target: { files: [file] } });
    fireEvent.click(await screen.findByRole("button", { name: "Envoyer sans recadrer" }));
    await waitFor(() => expect(onChange).toHaveBeenCalledWith("uploads/new.png"));
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
    expect([busy.at(0), busy.at(-1)]).toEqual([true, false]);
  });

  it("removes the photo without asking what to do with it", async () => {
    const onChange = vi.fn().mockRejectedValueOnce(new Error("Refusé par le serveur"));
    render(<ImageUpload value="uploads/a.png" onChange={onChange} client={client} />);
    fireEvent.click(screen.getByRole("button", { name: "Supprimer la photo" }));
    await screen.findByText("Refusé par le serveur");
    expect([onChange.mock.calls, screen.queryByRole("dialog")]).toEqual([[[null]], null]);
  });
});
