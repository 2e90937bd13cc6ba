import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { install, root, tools } from "./setup.mjs";

install();
const lay = (tool, ...args) =>
  spawnSync(process.execPath, [join(root, "node_modules", tool.path), ...args], { cwd: root, stdio: "inherit" }).status;

// The formatter keeps blank lines and makes none: the paragraphs are a rule of the linter. What else that finds is for
// npm run lint to say.
lay(tools.oxlint, "--fix", "--silent");
process.exit(lay(tools.oxfmt, ".") ?? 1);
