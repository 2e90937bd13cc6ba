/*
 * Shows the ticket's logo and lets it be replaced or removed. The import row clicks a hidden file
 * input, the chosen file opens the crop dialog, and its outcome goes through useLogoUpload, which
 * writes the finished logo with onReceiptChange. Only the file waiting to be cropped is held here;
 * the current logo comes in with the receipt.
 */
import { ImageIcon, Upload } from "lucide-react";
import { useRef, useState } from "react";
import { tr } from "@/i18n";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import { ImageCropModal } from "@/ui/image";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { useLogoUpload } from "./useLogoUpload";

interface ReceiptLogoGroupProps {
  receipt: ReceiptCustomization;
  onReceiptChange: (patch: Partial<ReceiptCustomization>) => void;
}

export function ReceiptLogoGroup({ receipt: { logoDataUrl }, onReceiptChange }: ReceiptLogoGroupProps) {
  const picker = useRef<HTMLInputElement>(null);
  // The dialog is mounted exactly while a file is set, so setting this to undefined is what closes
  // it.
  const [file, setFile] = useState<File>();
  const { logoError, handleLogoUpload } = useLogoUpload(onReceiptChange);

  const take = async (picture: File) => {
    // Cleared before the wait, so that the dialog closes at once and not after the conversion. The
    // picture is still at hand as the argument.
    setFile(undefined);
    await handleLogoUpload(picture);
  };

  // Removing the logo sends null and leaves showLogo as it is, whereas an upload that succeeds
  // also switches showLogo on.
  return (
    <>
      <SettingsSection
        title={tr("Logo du ticket")}
        footer={tr("PNG/JPG/WebP converti en PNG optimise pour ticket thermique.")}
      >
        <SettingsRow label={tr("Logo actuel")}>
          {logoDataUrl ? (
            <img
              src={logoDataUrl}
              alt={tr("Logo ticket")}
              className="max-h-14 max-w-40 rounded-sm bg-white object-contain p-1"
            />
          ) : (
            <>
              <ImageIcon aria-hidden size={20} className="text-light" />
              {tr("Aucun logo")}
            </>
          )}
        </SettingsRow>
        <SettingsRow
          icon={<Upload aria-hidden size={20} />}
          label={tr("Importer un logo")}
          onClick={() => picker.current?.click()}
        />
        {logoDataUrl && (
          <SettingsRow
            tone="danger"
            label={tr("Retirer le logo")}
            onClick={() => onReceiptChange({ logoDataUrl: null })}
          />
        )}
      </SettingsSection>
      {logoError && (
        <p role="alert" className="px-4 text-sm font-semibold text-error">
          {logoError}
        </p>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        aria-label={tr("Importer un logo")}
        accept="image/png,image/jpeg,image/webp"
        onChange={(event) => {
          // The file has to be taken before the value is emptied, since that also empties the
          // input's file list. With no file chosen this gives undefined, and no dialog opens.
          setFile(event.target.files?.[0]);
          // The same file may be chosen again.
          event.target.value = "";
        }}
      />
      {file && (
        <ImageCropModal
          file={file}
          title={tr("Recadrer le logo")}
          outputSize={600}
          onCancel={() => setFile(undefined)}
          onConfirm={take}
          onSkip={take}
        />
      )}
    </>
  );
}
