/*
 * Takes photos through the checks before an upload and then through the upload itself, against a
 * back end that runs for these tests and has a signed-in member. The second test depends on its
 * order: it needs the server for storing and refusing, and stops it before trying the data URL.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import {
  convertHeicToJpeg,
  heicPreviewName,
  isHeicFile,
  MAX_IMAGE_BYTES,
  uploadErrorMessage,
  uploadImage,
  validateImageFile,
} from "./imageUpload";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterAll(() => backEnd.dispose());

/**
 * The size is only claimed, so the limit can be tested without filling 20 MB of memory.
 */
const sized = (size: number) =>
  Object.defineProperty(new File([], "a.jpg", { type: "image/jpeg" }), "size", { value: size });
const PNG = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0]);

it("takes photos by their type, and by their name only when they have none", async () => {
  const files = [
    new File([], "PHOTO.HEIC"),
    new File([], "PHOTO.HEIC", { type: "application/octet-stream" }),
    new File([], "a.svg", { type: "image/svg+xml" }),
    sized(MAX_IMAGE_BYTES),
    sized(MAX_IMAGE_BYTES + 1),
  ];

  // The second file ends in .HEIC too, but its given type decides and is not in the list. Exactly
  // the maximum size still passes.
  expect(files.map((file) => validateImageFile(file) === undefined)).toEqual([true, false, false, true, false]);
  expect([isHeicFile(files[0] as File), heicPreviewName("IMG_0001.heic"), heicPreviewName(".heic")]).toEqual([
    true,
    "IMG_0001-preview.jpg",
    "image-preview.jpg",
  ]);
  const png = new File([PNG], "a.png", { type: "image/png" });
  // The very same object comes back, not a copy.
  expect(await convertHeicToJpeg(png)).toBe(png);
});

it("gives the stored address, the photo itself while the server is away, and refusals to the caller", async () => {
  const photo = new File([PNG], "a.png");
  const url = await uploadImage(photo);
  expect((await fetch(url)).headers.get("content-type")).toBe("image/png");
  // The stated type passes the check on the device, so this refusal comes from the back end.
  const refused = await uploadImage(new File(["<svg/>"], "a.png", { type: "image/png" })).catch(
    (error: unknown) => error,
  );

  expect(uploadErrorMessage(refused)).toMatch(/^(Format non supporte|Unsupported format)/);
  await backEnd.stop();
  // The photo has no type of its own; image/png is taken from its ending.
  expect(await uploadImage(photo)).toMatch(/^data:image\/png;base64,iVBORw0KGgoA$/);
  // The message contains "failed", which would count as no answer. The response beside it shows
  // that the server did answer, so the error goes to the caller.
  const unavailable = {
    post: () =>
      Promise.reject(Object.assign(new Error("Request failed with status code 503"), { response: { status: 503 } })),
  };

  await expect(uploadImage(photo, unavailable)).rejects.toThrow("503");
  expect([uploadErrorMessage({ response: { status: 413, data: {} } }), uploadErrorMessage({})]).toEqual([
    expect.stringMatching(/20 MB/),
    expect.any(String),
  ]);
});
