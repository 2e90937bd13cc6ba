import { readFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";

const versionText = z.string().regex(/^\d+(\.\d+)*$/);

/** What whoever runs this installation writes into `app-update.json` of the data folder to offer a new version. */
const announcement = z.object({
  version: versionText,
  downloadUrl: z.string(),
  mandatory: z.boolean().default(false),
  releaseNotes: z.string().optional(),
  /** Only these platforms ("android", "ios", "darwin", "win32", "linux", "web"); all when left out. */
  platforms: z.array(z.string()).optional(),
});

function readAnnouncement(dataDir: string) {
  let text: string;

  try {
    text = readFileSync(join(dataDir, "app-update.json"), "utf8");
  } catch {
    return undefined;
  }

  try {
    return announcement.parse(JSON.parse(text));
  } catch (error) {
    console.error("app-update.json cannot be read, no update is offered:", error);
    return undefined;
  }
}

/** Compares number by number: 1.0.100 is newer than 1.0.59. */
function isNewer(version: string, current: string): boolean {
  const ours = current.split(".").map(Number);
  const theirs = version.split(".").map(Number);

  for (let i = 0; i < Math.max(ours.length, theirs.length); i++) {
    const difference = (theirs[i] ?? 0) - (ours[i] ?? 0);
    if (difference !== 0) return difference > 0;
  }

  return false;
}

export function availableUpdate(dataDir: string, currentVersion: string, platform: string) {
  const offer = readAnnouncement(dataDir);
  const isForPlatform = offer?.platforms?.includes(platform) ?? true;
  const isKnownVersion = versionText.safeParse(currentVersion).success;
  if (!offer || !isForPlatform || !isKnownVersion || !isNewer(offer.version, currentVersion))
    return { updateAvailable: false, allowed: true, version: "", downloadUrl: "", mandatory: false };

  const { version, downloadUrl, mandatory, releaseNotes } = offer;

  return {
    updateAvailable: true,
    allowed: true,
    version,
    downloadUrl,
    mandatory,
    ...(releaseNotes ? { releaseNotes } : {}),
  };
}
