import { cn } from "@/ui/kit";

/** How the last saving of a group went, said where it was asked for. */
export interface Message {
  kind: "success" | "error";
  text: string;
}

/** Whoever saves by leaving may be far from it, and would not know why they are still here. */
const bringIntoSight = (line: HTMLElement | null) => line?.scrollIntoView({ block: "center" });

export const MessageLine = ({ message }: { message: Message | undefined }) =>
  message ? (
    <p
      ref={message.kind === "error" ? bringIntoSight : null}
      role={message.kind === "error" ? "alert" : "status"}
      className={cn("text-sm font-semibold", message.kind === "error" ? "text-error" : "text-success")}
    >
      {message.text}
    </p>
  ) : null;
