// A thread begins as plain JavaScript, also where this process has a tool of its own for the types.
import { register } from "tsx/esm/api";

register();
await import("./readingThread.ts");
