import { X } from "lucide-react";
import { useRef, useState } from "react";
import { tr } from "@/i18n";
import { ImageUpload } from "@/ui/image";
import { cn, ds, Panel, POSButton } from "@/ui/kit";
import { KIOSK_SLIDE_FIELD_LIMITS, type KioskSlide, trimSlide, validateKioskSlide } from "./kioskSlides";

type SlideTextField = keyof typeof KIOSK_SLIDE_FIELD_LIMITS;

const slideTextFields = (): ReadonlyArray<{ field: SlideTextField; label: string; placeholder: string }> => [
  { field: "kicker", label: tr("Étiquette"), placeholder: tr("Ex. NOUVEAUTÉ") },
  { field: "title", label: tr("Titre"), placeholder: tr("Ex. Fraise Dubaï") },
  { field: "text", label: tr("Texte"), placeholder: tr("Ex. Pistache, kunafé et fraises fraîches") },
  { field: "meta", label: tr("Précision"), placeholder: tr("Ex. 9,00 € ou Happy hour 17h–19h") },
];

interface SlideEditorProps {
  slide: KioskSlide;
  /** The slide as it stands in the form, after every change. */
  onTyping: (slide: KioskSlide) => void;
  onCancel: () => void;
  onSubmit: (slide: KioskSlide) => void;
}

export function SlideEditor({ slide, onTyping, onCancel, onSubmit }: SlideEditorProps) {
  const [draft, setDraft] = useState(slide);
  const [fault, setFault] = useState<string>();
  const [isUploading, setUploading] = useState(false);
  const latest = useRef(draft);
  const [isWaiting, setWaitingState] = useState(false);
  // The upload ends in a function of the moment when it began: what was pressed since then stands here.
  const waiting = useRef<{ image: string | null }>(undefined);

  const setWaiting = (isOn: boolean) => {
    waiting.current = isOn ? { image: latest.current.image } : undefined;
    setWaitingState(isOn);
  };

  const change = (fields: Partial<KioskSlide>) => {
    latest.current = { ...latest.current, ...fields };
    setDraft(latest.current);
    onTyping(latest.current);
  };

  const submit = () => onSubmit(trimSlide(latest.current));

  const confirm = () => {
    const found = validateKioskSlide(latest.current);
    setFault(found);
    if (found) return;
    // The picture on its way belongs to the slide: it is handed on when that has arrived.
    if (isUploading) setWaiting(true);
    else submit();
  };

  const followUpload = (uploading: boolean) => {
    setUploading(uploading);
    const before = waiting.current;
    if (uploading || !before) return;

    setWaiting(false);
    // Without a new picture the upload failed, and its field says why.
    if (latest.current.image !== before.image) submit();
  };

  return (
    <Panel as="section" aria-label={tr("Diapositive")} className="flex flex-col gap-4">
      <div className="flex items-center justify-between">
        <h3 className={ds.text.sectionTitle}>{tr("Diapositive")}</h3>
        <button type="button" aria-label={tr("Fermer")} onClick={onCancel} className={ds.iconButton}>
          <X aria-hidden size={20} />
        </button>
      </div>
      <div>
        <p className="mb-1.5 text-sm font-semibold">{tr("Image (facultatif)")}</p>
        <ImageUpload value={draft.image} onChange={(image) => change({ image })} onUploadingChange={followUpload} />
      </div>
      {slideTextFields().map(({ field, label, placeholder }) => (
        <label key={field} className="flex flex-col gap-1.5 text-sm font-semibold">
          {label}
          <input
            maxLength={KIOSK_SLIDE_FIELD_LIMITS[field]}
            placeholder={placeholder}
            value={draft[field]}
            onChange={({ target }) => {
              setFault(undefined);
              change({ [field]: target.value });
            }}
            className={cn(ds.form.input, "font-normal")}
          />
        </label>
      ))}
      {fault && (
        <p role="alert" className="text-sm text-error">
          {fault}
        </p>
      )}
      <div className={ds.dialogActions}>
        <POSButton variant="secondary" onClick={onCancel}>
          {tr("Annuler")}
        </POSButton>
        <POSButton variant="action" disabled={isWaiting} onClick={confirm}>
          {isWaiting ? tr("Upload en cours…") : tr("Valider")}
        </POSButton>
      </div>
    </Panel>
  );
}
