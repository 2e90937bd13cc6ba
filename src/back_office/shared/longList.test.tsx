/*
 * Scrolls a list of 300 rows far away from a focused field and checks which rows are still in the
 * document. The row being typed in must stay the same element with its focus, while its unfocused
 * neighbour goes.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useRef } from "react";
import { afterEach, expect, it, vi } from "vitest";
import { LongList } from "./LongList";

afterEach(cleanup);

const ROWS = Array.from({ length: 300 }, (_, index) => ({ id: `Article ${index}.` }));

function Shelf() {
  const scroller = useRef<HTMLDivElement>(null);

  return (
    <div ref={scroller} data-testid="scroller">
      <LongList
        items={ROWS}
        scroller={scroller}
        heightOf={() => 64}
        renderRow={({ id }) => <input aria-label={id} defaultValue="3" />}
      />
    </div>
  );
}

it("keeps the field in which somebody types while they scroll on, and no other", () => {
  // A test DOM without layout reports 0 for these sizes, which would leave the list no room to
  // fill.
  vi.spyOn(HTMLElement.prototype, "clientHeight", "get").mockReturnValue(600);
  vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(600);
  // A page shows its list once it is loaded: what scrolls it is there by then.
  render(<Shelf />).rerender(<Shelf />);
  const field = screen.getByLabelText<HTMLInputElement>("Article 2.");
  field.focus();
  fireEvent.change(field, { target: { value: "12" } });
  const scroller = screen.getByTestId("scroller");
  // At 64 pixels a row, 6400 puts row 100 at the top. A height of 600 shows about ten rows, so
  // Article 101 is in view and Articles 1 and 2 are far above it.
  scroller.scrollTop = 6400;
  fireEvent.scroll(scroller);
  expect(screen.getByLabelText("Article 101.")).toBeDefined();
  expect(screen.queryByLabelText("Article 1.")).toBeNull();
  expect(document.activeElement).toBe(field);
  expect(field.isConnected).toBe(true);
});
