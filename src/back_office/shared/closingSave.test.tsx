/*
 * Renders an editor with a stock form inside it, both with unsaved changes, and leaves through the
 * dialog's button that saves and continues. The stock's save stays pending until the test ends it,
 * which fixes the order to be proved: the editor closes first, the navigation follows.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import { useState } from "react";
import { expect, it } from "vitest";
import { guardedNavigate, UnsavedChangesDialog, useUnsavedGuard } from "@/ui/unsaved";
import { useClosingSave } from "./useClosingSave";

it("takes whoever leaves where they wanted to go, although the editor closes while its stock is still being read", async () => {
  let endStock = () => {};
  const ways: string[] = [];

  function Stock() {
    const [isDirty, setDirty] = useState(true);
    useUnsavedGuard(isDirty, () => {
      setDirty(false);
      return new Promise<void>((done) => (endStock = done));
    });
    return null;
  }

  function Editor() {
    const [isDirty, setDirty] = useState(true);
    // Answers true after 20 ms: the third argument of setTimeout is handed to done.
    const write = () => new Promise<boolean>((done) => void setTimeout(done, 20, true));
    useClosingSave({ isDirty, write, onSaved: () => setDirty(false), onClose: () => ways.push("closed") });
    return <Stock />;
  }

  render(
    <>
      <Editor />
      <UnsavedChangesDialog />
    </>,
  );
  act(() => guardedNavigate(() => ways.push("tables")));
  act(() => screen.getByRole("button", { name: "Enregistrer et continuer" }).click());
  await waitFor(() => expect(ways).toEqual(["closed"]));
  // Until here the list held "closed" alone, so the navigation was still waiting for this save.
  endStock();
  await waitFor(() => expect(ways).toEqual(["closed", "tables"]));
});
