import { openForReading } from "./kernel/database"; import { Store } from "./kernel/store"; import { salesRows } from "./fiscal/salesExport"; import { fecFile } from "./fiscal/fec"; import { csv } from "./files/csv";
const store = new Store(openForReading("/tmp/years/folder"), true);
let t=performance.now(); const d={from:"2025-12-26",to:"2026-12-26"};
const rows = salesRows(store,"comptoir-du-marche",d); console.log("rows",rows.length,performance.now()-t); t=performance.now(); let n=0; for (const p of csv(rows)) n+=p.length; console.log("csv",n,performance.now()-t); t=performance.now();
fecFile(store,"comptoir-du-marche",d,new Date()); console.log("fec",performance.now()-t);
