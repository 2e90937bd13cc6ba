/*
 * Shows a link as a QR code in a dialog, with buttons to copy the link or save the picture. The
 * canvas is shared: an effect draws the code into it, and the download reads the same pixels back
 * as a PNG. Drawing and saving report their errors without closing the dialog.
 */
import { Check, Copy, Download } from "lucide-react";
import { toCanvas } from "qrcode";
import { useEffect, useRef, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { copyText } from "@/core/platform/copyText";
import { saveOrShareFile } from "@/core/platform/saveOrShareFile";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";

const COPIED_MS = 2000;

export function QrLinkDialog({ title, url, onClose }: { title: string; url: string; onClose: () => void }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  /** Each copy starts the notice anew. */
  const [copies, setCopies] = useState(0);
  const [isCopied, setCopied] = useState(false);
  // Redraws into the same canvas whenever the link changes; a change of title alone does not need
  // it.
  useEffect(() => {
    if (canvas.current)
      toCanvas(canvas.current, url, { width: 280, margin: 2 }).catch((error: unknown) =>
        reportError("QrLinkDialog:draw", error),
      );
  }, [url]);
  // Depends on the counter because isCopied stays true on a second copy and would not restart the
  // effect. Copying at 0 ms and again at 1500 ms cancels the first timer, so the notice ends at
  // 3500 ms rather than 2000.
  useEffect(() => {
    // Nothing has been copied yet on the first render, so no timer is needed.
    if (copies === 0) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copies]);

  const copy = async () => {
    // A copy that did not succeed shows no notice.
    if (!(await copyText(url))) return;
    setCopied(true);
    setCopies((count) => count + 1);
  };

  const download = () =>
    canvas.current?.toBlob((image) => {
      // Each run of spaces becomes one hyphen: "Table 12" gives "qr-table-12.png".
      const name = `qr-${title.replace(/\s+/g, "-").toLowerCase()}.png`;
      // toBlob passes null when the image cannot be made; nothing is saved then.
      if (image)
        saveOrShareFile(name, image, "image/png").catch((error: unknown) =>
          reportError("QrLinkDialog:download", error),
        );
    });

  return (
    <DialogFrame label={tr("Code QR")} maxWidth="max-w-sm" onDismiss={onClose}>
      <DialogHeader onClose={onClose}>{title}</DialogHeader>
      <DialogBody className="flex flex-col items-center gap-4">
        <canvas ref={canvas} role="img" aria-label={title} className="rounded-md bg-white" />
        <p className="w-full text-center text-xs break-all text-muted">{url}</p>
        <div className="flex w-full gap-2">
          <POSButton variant="secondary" className="flex-1" onClick={() => void copy()}>
            {isCopied ? <Check aria-hidden size={18} /> : <Copy aria-hidden size={18} />}
            {isCopied ? tr("Copie !") : tr("Copier")}
          </POSButton>
          <POSButton variant="action" className="flex-1" onClick={download}>
            <Download aria-hidden size={18} />
            {tr("Telecharger")}
          </POSButton>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
