import { cn } from "@/ui/kit";

/** How the last saving of a group went, said where it was asked for. */
export interface Message {
  kind: "success" | "error";
  text: string;
}

export const MessageLine = ({ message }: { message: Message | undefined }) =>
  message ? (
    <p
      role={message.kind === "error" ? "alert" : "status"}
      className={cn("text-sm font-semibold", message.kind === "error" ? "text-error" : "text-success")}
    >
      {message.text}
    </p>
  ) : null;
