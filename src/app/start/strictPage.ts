import { z } from "zod";

// The page's content policy forbids building code at run time. Record checks would try it, once, at their first use.
z.config({ jitless: true });
