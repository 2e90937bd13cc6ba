import { act, cleanup, fireEvent, render, renderHook, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { type ComponentProps, useState } from "react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import {
  DateField,
  DateRangeField,
  dateRangePresets,
  DateTimeField,
  EMPTY_RANGE,
  PeriodPicker,
  ScheduleFields,
  TimeField,
  usePeriodRange,
} from ".";
import { monthGrid } from "./calendar";

const user = userEvent.setup();
const press = (name: string | RegExp) => user.click(screen.getByRole("button", { name }));
const isDisabled = (name: string) => (screen.getByRole("button", { name }) as HTMLButtonElement).disabled;

beforeEach(() => {
  document.documentElement.lang = "fr";
});
afterEach(cleanup);

it("lays a month out from Monday, on any device", () => {
  expect([monthGrid("2024-03-01").blanks, monthGrid("2024-02-01").days.at(-1)]).toEqual([4, "2024-02-29"]);
  expect(dateRangePresets("2026-03-31").map(({ from, to }) => `${from} ${to}`)).toEqual([
    "2026-03-31 2026-03-31",
    "2026-03-30 2026-03-30",
    "2026-03-25 2026-03-31",
    "2026-03-01 2026-03-31",
    "2026-02-01 2026-02-28",
  ]);
});

it("offers only the days within the bounds", async () => {
  const onChange = vi.fn();
  render(<DateField label="Date" value="2024-03-15" min="2024-03-14" max="2024-03-14" onChange={onChange} clearable />);
  await press("Date");
  expect([isDisabled("vendredi 15 mars 2024"), isDisabled("Aujourd'hui")]).toEqual([true, true]);
  await press("jeudi 14 mars 2024");
  expect([onChange.mock.calls, screen.queryByRole("dialog")]).toEqual([[["2024-03-14"]], null]);
  await press("Date : effacer");
  expect(onChange).toHaveBeenLastCalledWith("");
});

describe("a range of days", () => {
  function Range(props: Partial<ComponentProps<typeof DateRangeField>>) {
    const [value, setValue] = useState({ ...EMPTY_RANGE, from: "2026-06-01", fromTime: "18:10" });
    return <DateRangeField label="Plage" value={value} onChange={setValue} {...props} />;
  }

  it("takes its two days in any order, and its hours", async () => {
    render(<Range />);
    const field = screen.getByRole("button", { name: "Plage" });
    expect(field.textContent).toBe("1 juin · 18:10–23:59");
    await press("Plage");
    await press(/20 juin/);
    screen.getByText("Touchez le dernier jour.");
    await press("vendredi 5 juin 2026");
    expect(field.textContent).toBe("5 juin → 20 juin · 18:10–23:59");
    const minutes = screen.getByRole("combobox", { name: "Heure de début : minutes" });
    expect(minutes.textContent).toBe("1000153045");
    await press("Toute la journée");
    expect([
      field.textContent,
      (screen.getByRole("combobox", { name: "Heure de fin : minutes" }) as HTMLSelectElement).disabled,
    ]).toEqual(["5 juin → 20 juin", true]);
    await press("Valider");
    expect(screen.queryByRole("dialog")).toBeNull();
  });
  it("closes after the second day when there are no hours to choose", async () => {
    render(<Range withTimes={false} />);
    await press("Plage");
    await press(/20 juin/);
    await press(/22 juin/);
    expect([screen.queryByRole("dialog"), screen.getByRole("button", { name: "Plage" }).textContent]).toEqual([
      null,
      "20 juin → 22 juin",
    ]);
  });
});

it("picks a time in quarters, noon unless an hour was chosen", async () => {
  const onChange = vi.fn();
  render(<TimeField label="Heure" value="" onChange={onChange} minuteStep={15} />);
  await press("Heure");
  expect(screen.getAllByRole("button", { name: /^:/ }).map((button) => button.textContent)).toEqual([
    ":00",
    ":15",
    ":30",
    ":45",
  ]);
  await press(":30");
  await press("Heure");
  await press("19");
  await press(":45");
  expect(onChange.mock.calls).toEqual([["12:30"], ["19:45"]]);
  // Who wants 18:00 may choose the hour alone. Looking changes nothing.
  await press("Heure");
  await press("18");
  await user.keyboard("{Escape}");
  await press("Heure");
  await user.keyboard("{Escape}");
  expect(onChange.mock.calls.slice(2)).toEqual([["18:00"]]);
});

it("keeps the time when only the date changes", async () => {
  const onChange = vi.fn();
  render(<DateTimeField label="Début" value="2026-06-10T19:15:20" onChange={onChange} />);
  expect(screen.getByRole("button", { name: "Début (heure)" }).textContent).toBe("19:15");
  await press("Début");
  await press(/11 juin/);
  expect(onChange).toHaveBeenCalledWith("2026-06-11T19:15:20");
});

it("adds and removes the days of a schedule", async () => {
  const onDaysChange = vi.fn();
  const schedule = (availableDays: number[]) => (
    <ScheduleFields
      availableFrom=""
      availableTo=""
      availableDays={availableDays}
      onFromChange={vi.fn()}
      onToChange={vi.fn()}
      onDaysChange={onDaysChange}
    />
  );
  const { rerender } = render(schedule([0]));
  await press("Lun");
  rerender(schedule([0, 1]));
  await press("Dim");
  expect(onDaysChange.mock.calls).toEqual([[[0, 1]], [[1]]]);
});

describe("a period", () => {
  const open = { open: "18:00", close: "04:00", closed: false };
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] });
    vi.setSystemTime("2026-06-11T01:59:30Z");
    businessStore.setState({
      timeZone: "Europe/Paris",
      dayStartMinutes: 240,
      openingHours: { wednesday: open, thursday: open },
    });
  });
  afterEach(() => {
    cleanup();
    vi.useRealTimers();
    businessStore.setState({ dayStartMinutes: 0, openingHours: null });
  });

  it("moves on to the new business day while its screen stays open", () => {
    const { result } = renderHook(() => usePeriodRange());
    const { range } = result.current;
    expect([result.current.from, result.current.fromTime, result.current.toTime]).toEqual(["2026-06-10", "", ""]);
    act(() => void vi.advanceTimersByTime(60_000));
    expect(result.current.range).toEqual(["2026-06-11", "2026-06-11"]);
    expect(range).toEqual(["2026-06-10", "2026-06-10"]);
    act(() => result.current.setCustomRange("2026-06-09", ""));
    expect(result.current.preset).toBe("today");
    act(() => result.current.setFromTime("12:00"));
    act(() => result.current.setCustomDate(0, "2026-06-01"));
    expect([result.current.preset, result.current.from, result.current.fromTime]).toEqual([
      "custom",
      "2026-06-01",
      "12:00",
    ]);
  });

  it("covers whole business days until somebody takes the opening hours, to the close of the last evening", () => {
    function Bar() {
      return <PeriodPicker period={usePeriodRange("today")} withTimes />;
    }

    render(<Bar />);
    screen.getByText("Période analysée : du mer. 10 juin 04:00 au jeu. 11 juin 04:00");
    fireEvent.click(screen.getByRole("button", { name: "Heures d'ouverture : 18:00 à 04:00" }));
    screen.getByText("Période analysée : du mer. 10 juin 18:00 au jeu. 11 juin 04:00");
    screen.getByRole("button", { name: "Aujourd'hui", pressed: true });
  });
});
