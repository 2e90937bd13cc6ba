import { act, cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useEffect } from "react";
import { afterEach, expect, it } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { type PendingAnswer, pendingAnswer } from "@/core/testing/pendingAnswer";
import { LoadedList } from "./LoadedList";
import { type Loaded, useLoaded } from "./useLoaded";

afterEach(cleanup);

let asked: Array<PendingAnswer<string[]>>;
let loaded: Loaded<string[]>;

function Names({ question, keepsLast = false }: { question: string; keepsLast?: boolean }) {
  const names = useLoaded(
    question,
    () => {
      const next = pendingAnswer<string[]>();
      asked.push(next);
      return next.promise;
    },
    { keepsLast },
  );

  useEffect(() => {
    loaded = names;
  });

  return (
    <LoadedList of={names} empty="Personne">
      {(entries) => entries.join(" ")}
    </LoadedList>
  );
}

const answer = (index: number, names: string[] | Error) =>
  act(async () => (names instanceof Error ? asked[index]?.reject(names) : asked[index]?.resolve(names)));

it("shows the answer to the latest question, whichever comes last", async () => {
  asked = [];
  const { container, rerender } = render(<Names question="a" />);
  rerender(<Names question="b" />);
  await answer(1, ["Bea"]);
  await answer(0, ["Ana"]);
  expect(container.textContent).toBe("Bea");
  rerender(<Names question="c" />);
  expect(container.textContent).toBe("Chargement");
  rerender(<Names question="d" keepsLast />);
  expect(container.textContent).toBe("Bea");
  await answer(3, []);
  expect(container.textContent).toBe("Personne");
});

it("never takes a failure for an empty list, and says of an old list that it is old", async () => {
  asked = [];
  const { container } = render(<Names question="a" />);
  await answer(0, new Error("down"));
  expect(container.textContent).toContain("Erreur de chargement");
  await userEvent.click(screen.getByRole("button", { name: "Reessayer" }));
  await answer(1, ["Ana"]);
  expect(container.textContent).toBe("Ana");
  act(() => loaded.reload());
  await answer(2, new Error("down"));
  expect(container.textContent).toMatch(/plus à jour.*Ana$/);
  // Nobody has to ask again for what the server has by now.
  act(() => ConnectionStore.getState().markServerUnreachable());
  act(() => ConnectionStore.getState().markServerReachable());
  await answer(3, ["Ana", "Bea"]);
  expect(container.textContent).toBe("Ana Bea");
});

it("reads again what it was reading while the screen saved a change", async () => {
  asked = [];
  const { container } = render(<Names question="a" />);
  await answer(0, ["Ana"]);
  act(() => loaded.reload());
  act(() => loaded.change((names) => [...names, "Bea"]));
  await answer(1, ["Ana"]);
  expect(container.textContent).toBe("Ana Bea");
  await answer(2, ["Ana", "Bea", "Cyd"]);
  expect(container.textContent).toBe("Ana Bea Cyd");
});
