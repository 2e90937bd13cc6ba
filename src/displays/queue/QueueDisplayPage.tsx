import { Volume2 } from "lucide-react";
import { type CSSProperties, useEffect, useState } from "react";
import { orderStatusTextClass } from "@/core/business/orderStatus";
import { appIconUrl } from "@/core/product/product";
import { formatTime, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { usePageTitle } from "@/ui/page/usePageTitle";
import {
  type QueueColumn,
  queueCardClass,
  queueNumber,
  type QueueOrder,
  queueSourceLabel,
  splitQueueColumns,
} from "./queueOrders";
import { isChimeSilenced, playReadyChime } from "./readyChime";
import { useQueueOrders } from "./useQueueOrders";
import "./queue.css";

const CLOCK_MS = 1000;

function columnsFor(count: number): number {
  if (count <= 2) return 1;
  if (count <= 6) return 2;
  if (count <= 12) return 3;
  if (count <= 20) return 4;
  return Math.ceil(Math.sqrt(count));
}

/** Few orders are shown large; a rush must fit without a finger to scroll it: nobody finds a number that is cut off. */
export function gridOf(count: number): { columns: number; rows: number } {
  const columns = columnsFor(count);
  return { columns, rows: Math.ceil(count / columns) };
}

function gridStyle(count: number): CSSProperties & Record<`--${string}`, number> {
  const { columns, rows } = gridOf(count);

  return {
    "--columns": columns,
    gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
    gridTemplateRows: `repeat(${rows}, minmax(0, 36vh))`,
  };
}

function QueueCard({ order, column, now }: { order: QueueOrder; column: QueueColumn; now: number }) {
  const number = queueNumber(order);
  const style = { "--digits": Math.max(number.length, 3) } as CSSProperties;
  const statusClass = orderStatusTextClass(column === "ready" ? "READY" : "PREPARING");

  return (
    <li
      className={cn(
        "queue-card flex flex-col justify-center overflow-hidden rounded-lg border-2 px-[0.6vw] text-center",
        queueCardClass(order, column, now),
      )}
    >
      <p
        style={style}
        className={cn(
          "queue-number font-display font-bold tabular-nums",
          column === "completed" ? "text-light line-through" : statusClass,
        )}
      >
        {number}
      </p>
      <p className="queue-source truncate font-semibold text-muted">{queueSourceLabel(order)}</p>
    </li>
  );
}

interface ColumnProps {
  title: string;
  status: "PREPARING" | "READY";
  cards: ReadonlyArray<readonly [QueueOrder, QueueColumn]>;
  empty: string;
  hint: string;
  now: number;
}

const Column = ({ title, status, cards, empty, hint, now }: ColumnProps) => (
  <section aria-label={title} className="flex min-h-0 min-w-0 flex-1 flex-col gap-[2vh] p-[2vw]">
    <h2
      className={cn(
        "font-display text-[min(max(1.5rem,6vh),5.6vw)] leading-none font-bold",
        orderStatusTextClass(status),
      )}
    >
      {title}
      <span
        aria-hidden
        className={cn(
          "mt-[1.5vh] block h-[0.8vh] w-[12vw] rounded-full",
          status === "READY" ? "bg-success" : "bg-info",
        )}
      />
    </h2>
    {cards.length === 0 ? (
      <div className="m-auto max-w-[36vw] text-center">
        <p className="font-display text-[max(1.25rem,4vh)] font-bold">{empty}</p>
        <p className="mt-[1vh] text-[max(1rem,2.4vh)] text-muted">{hint}</p>
      </div>
    ) : (
      <ul style={gridStyle(cards.length)} className="grid min-h-0 flex-1 content-start gap-[1.2vh] p-1">
        {cards.map(([order, column]) => (
          <QueueCard key={order.id} order={order} column={column} now={now} />
        ))}
      </ul>
    )}
  </section>
);

/** Whoever hangs the board up reads it from the other side of the room. */
const SignInFirst = () => (
  <div className="m-auto flex max-w-[70vw] flex-col items-center gap-[3vh] text-center">
    <p className="font-display text-[max(1.5rem,5vh)] font-bold">{tr("Personne n’est connecté sur cet appareil")}</p>
    <p className="text-[max(1rem,2.8vh)] text-muted">
      {tr("Connectez-vous à la caisse ici, puis revenez à l’adresse de cette page : les commandes apparaîtront.")}
    </p>
    <a href="#/login" className={cn(ds.button.base, ds.button.action, "focus-halo min-h-14 px-6 text-lg")}>
      {tr("Se connecter")}
    </a>
  </div>
);

/** The board in view of the customers: what is being prepared, and what can be collected. */
export function QueueDisplayPage() {
  usePageTitle(tr("File d'attente"));
  const [now, setNow] = useState(() => Date.now());
  const [isSilenced, setSilenced] = useState(false);
  const orders = useQueueOrders(() => void playReadyChime().then((isHeard) => setSilenced(!isHeard)));
  useEffect(() => void isChimeSilenced().then(setSilenced), []);
  useEffect(() => {
    const ticking = setInterval(() => setNow(Date.now()), CLOCK_MS);
    return () => clearInterval(ticking);
  }, []);
  const { preparing, ready, completed } = splitQueueColumns(orders ?? []);

  return (
    <main className="flex h-dvh w-full select-none flex-col overflow-hidden bg-background text-main">
      <header className="flex shrink-0 items-center gap-[1.5vw] border-b border-border bg-surface px-[2vw] py-[1.5vh]">
        <img src={appIconUrl} alt="" draggable={false} className="size-[max(2.5rem,6vh)]" />
        <h1 className="min-w-0 flex-1 truncate font-display text-[min(max(1.5rem,4.5vh),6vw)] font-bold">
          {tr("File d'attente")}
        </h1>
        {isSilenced && (
          <button
            type="button"
            onClick={() => void playReadyChime().then((isHeard) => setSilenced(!isHeard))}
            className={cn(ds.button.base, ds.button.secondary, "focus-halo min-h-12 px-4 text-base")}
          >
            <Volume2 aria-hidden size={22} />
            {tr("Activer le son")}
          </button>
        )}
        <time className="font-display text-[min(max(1.5rem,5vh),7vw)] font-bold tabular-nums">{formatTime(now)}</time>
      </header>
      {orders ? (
        <div className="flex min-h-0 flex-1 divide-border portrait:flex-col portrait:divide-y landscape:divide-x landscape:rtl:divide-x-reverse">
          <Column
            title={tr("En preparation")}
            status="PREPARING"
            cards={preparing.map((order) => [order, "preparing"] as const)}
            empty={tr("Aucune commande")}
            hint={tr("Les numeros en preparation apparaitront ici.")}
            now={now}
          />
          <Column
            title={tr("Pret !")}
            status="READY"
            cards={[
              ...ready.map((order) => [order, "ready"] as const),
              ...completed.map((order) => [order, "completed"] as const),
            ]}
            empty={tr("Rien a recuperer")}
            hint={tr("Les commandes pretes seront mises en avant ici.")}
            now={now}
          />
        </div>
      ) : (
        <SignInFirst />
      )}
    </main>
  );
}
