import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { pendingAnswer } from "@/core/testing/pendingAnswer";
import { UnsavedChangesDialog } from "@/ui/unsaved";
import { BulkPhotoModal } from "./BulkPhotoModal";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});
afterAll(() => backEnd.dispose());

const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole("button", { name }));

it.each([
  ["its own button", () => press("Enregistrer (1)")],
  [
    "the question of who leaves",
    async () => {
      await press("Annuler");
      await press("Enregistrer et continuer");
    },
  ],
])("saves by %s the photo too that is still on its way", async (_what, save) => {
  const slow = pendingAnswer<{ data: unknown }>();
  const written = vi.fn(async () => {});
  const onClose = vi.fn();
  vi.spyOn(getClient(), "post").mockImplementation((_path, form) =>
    (form as FormData).get("image") instanceof File && ((form as FormData).get("image") as File).name === "tarte.jpg"
      ? (slow.promise as never)
      : (Promise.resolve({ data: { url: "/uploads/soupe.jpg" } }) as never),
  );
  const products = ["Soupe", "Tarte"].map((name) => ({ id: name.toLowerCase(), name, price: 8, image: null }));
  const { container } = render(
    <>
      <BulkPhotoModal products={products} write={written} onClose={onClose} onCompleted={() => {}} />
      <UnsavedChangesDialog />
    </>,
  );

  for (const name of ["Soupe", "Tarte"]) {
    await press(`Photo ${name}`);
    const picker = (container.ownerDocument.querySelector("input[type=file]") as HTMLInputElement) ?? null;
    fireEvent.change(picker, {
      target: { files: [new File(["x"], `${name.toLowerCase()}.jpg`, { type: "image/jpeg" })] },
    });
    await press("Envoyer sans recadrer");
  }

  await screen.findByText("Pret");
  await save();
  await waitFor(() => expect(written).toHaveBeenCalledWith("soupe", "/uploads/soupe.jpg"));
  expect(onClose).not.toHaveBeenCalled();
  slow.resolve({ data: { url: "/uploads/tarte.jpg" } });
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  expect(written.mock.calls).toEqual([
    ["soupe", "/uploads/soupe.jpg"],
    ["tarte", "/uploads/tarte.jpg"],
  ]);
});
