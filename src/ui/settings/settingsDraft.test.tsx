import { act, cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useEffect } from "react";
import { afterEach, beforeEach, expect, it } from "vitest";
import { type PendingAnswer, pendingAnswer } from "@/core/testing/pendingAnswer";
import { changedFields, type SettingsDraft, SettingsLoader, SettingsSaveBar, useSettingsDraft } from ".";
import { guardedNavigate, UnsavedChangesDialog } from "../unsaved";

interface Rules {
  name: string;
  limit: number;
  isOn: boolean;
}

/** What the server has, and what was sent to it. */
let server: Rules;
let sent: Array<Partial<Rules>>;
let answers: Array<PendingAnswer<void>>;
let refused: number;
let isDown: boolean;
let draft: SettingsDraft<Rules>;

function Section({ label = "Règles" }) {
  const rules = useSettingsDraft<Rules>("rules", {
    load: async () => {
      if (isDown) throw new Error("down");
      return { ...server };
    },
    save: async (values, before) => {
      const changes = changedFields(before, values);
      sent.push(changes);
      const answer = pendingAnswer<void>();
      answers.push(answer);
      await answer.promise;
      server = { ...server, ...changes };
    },
    onRefused: () => (refused += 1),
  });

  useEffect(() => {
    if (label === "Règles") draft = rules;
  });

  return (
    <SettingsLoader of={rules}>
      {(values) => (
        <>
          <input
            aria-label={label}
            value={values.name}
            onChange={(event) => rules.edit({ name: event.target.value })}
          />
          <SettingsSaveBar drafts={[rules]} />
        </>
      )}
    </SettingsLoader>
  );
}

const user = userEvent.setup();
const settle = (index: number, error?: Error) =>
  act(async () => (error ? answers[index]?.reject(error) : answers[index]?.resolve()));
const shown = () => JSON.stringify(draft.values);

beforeEach(() => {
  server = { name: "Bar", limit: 3, isOn: false };
  sent = [];
  answers = [];
  refused = 0;
  isDown = false;
});
afterEach(cleanup);

it("shows nothing to edit, and saves nothing, until the server's values are known", async () => {
  isDown = true;
  render(<Section />);
  await screen.findByText("Impossible de charger les réglages");
  expect(screen.queryByRole("textbox")).toBeNull();
  act(() => draft.edit({ limit: 9 }));
  expect([await act(() => draft.save()), sent]).toEqual([false, []]);
  act(() => draft.discard());
  isDown = false;
  await user.click(screen.getByRole("button", { name: "Réessayer" }));
  await screen.findByRole("textbox");
});

it("sends the edited fields, one save at a time, and keeps what is typed meanwhile", async () => {
  render(<Section />);
  await user.type(await screen.findByRole("textbox"), "!");
  await user.click(screen.getByRole("button", { name: "Enregistrer" }));
  expect(sent).toEqual([{ name: "Bar!" }]);
  await user.type(screen.getByRole("textbox"), "?");
  let isAllSaved: boolean | undefined;
  await act(async () => void draft.save().then((answer) => (isAllSaved = answer)));
  expect(sent).toHaveLength(1);
  await settle(0);
  expect([sent[1], draft.isDirty]).toEqual([{ name: "Bar!?" }, true]);
  await settle(1);
  await waitFor(() => expect(isAllSaved).toBe(true));
  expect([server, draft.isDirty, draft.isSaving]).toEqual([{ name: "Bar!?", limit: 3, isOn: false }, false, false]);
});

it("takes back a switch that was refused, and ends on the last of several taps", async () => {
  render(<Section />);
  await screen.findByRole("textbox");
  act(() => draft.edit({ limit: 5 }));
  await act(async () => void draft.apply({ isOn: true }));
  expect(draft.values?.isOn).toBe(true);
  await settle(0, new Error("non"));
  expect([shown(), refused, sent]).toEqual(['{"name":"Bar","limit":5,"isOn":false}', 1, [{ isOn: true }]]);
  await act(async () => void draft.apply({ isOn: true }));
  await act(async () => void draft.apply({ isOn: false }));
  await settle(1);
  await settle(2);
  expect([sent.slice(1), server.isOn, draft.values?.isOn]).toEqual([[{ isOn: true }, { isOn: false }], false, false]);
});

it("leaves only once every form on the screen is saved", async () => {
  let hasLeft = false;
  render(
    <>
      <Section />
      <Section label="Autres" />
      <UnsavedChangesDialog />
    </>,
  );
  await user.type(await screen.findByRole("textbox", { name: "Règles" }), "1");
  await user.type(screen.getByRole("textbox", { name: "Autres" }), "2");

  const leave = async () => {
    act(() => guardedNavigate(() => (hasLeft = true)));
    await user.click(await screen.findByRole("button", { name: "Enregistrer et continuer" }));
  };

  await leave();
  await settle(0);
  await settle(1, new Error("non"));
  expect([hasLeft, refused]).toEqual([false, 1]);
  await leave();
  await settle(2);
  await waitFor(() => expect(hasLeft).toBe(true));
});
