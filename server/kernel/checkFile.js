// Reads the whole data file, as a program of its own: it is over at once when the server stops, however long the
// reading would still take, and plain JavaScript because nothing else has to be loaded for it.
import Database from "libsql";

const db = new Database(process.argv[2] ?? "", { timeout: 5000 });
db.exec("PRAGMA query_only = ON");
const [found] = Object.values(db.prepare("PRAGMA quick_check(1)").get() ?? {});
process.stdout.write(String(found));
