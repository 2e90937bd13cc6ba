/*
 * Shows a dialog in which photos are assigned to many records and then saved together. A file
 * dropped on a row or chosen with the shared file input goes to useBulkPhotos, which holds the
 * state of each photo by record id and may ask for a crop first. The rows merely draw that state
 * and report clicks and drops. Saving goes through one function, used both by the button and by
 * the guard against leaving with unsaved photos, and the dialog closes by itself only when that
 * save reports everything done.
 */
import { Camera, Check, ImageOff, LoaderCircle, TriangleAlert, X } from "lucide-react";
import { type ChangeEvent, type DragEvent, useRef, useState } from "react";
import { updateProduct } from "@/back_office/shared/catalogue/products";
import { searchMatcher } from "@/back_office/shared/catalogue/search";
import { ProgressBar } from "@/back_office/shared/ProgressBar";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { ACCEPTED_IMAGE_TYPES } from "@/core/uploads/imageUpload";
import { shortAmount, tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { ImageCropModal } from "@/ui/image";
import { cn, ds, EmptyState, POSButton, SearchInput } from "@/ui/kit";
import { guardedNavigate, useUnsavedGuard } from "@/ui/unsaved";
import { type PhotoEntry, useBulkPhotos } from "./useBulkPhotos";

interface PhotographedRecord {
  id: string;
  name: string;
  description?: string | null;
  price: number;
  image: string | null;
}

interface BulkPhotoModalProps {
  /**
   * Not changed here: a new photo is shown from the entries of the hook, whatever this list still
   * says.
   */
  products: readonly PhotographedRecord[];
  /** Gives a record its photo. */
  write?: (id: string, image: string) => Promise<unknown>;
  /**
   * Replaces the product wording when other records are shown, usually along with write.
   */
  texts?: { hint: string; allDone: string; noneFound: string };
  showOnlyWithoutImage?: boolean;
  onClose: () => void;
  /** At least one photo was saved. */
  onCompleted: () => void;
}

/**
 * Without an entry, nothing has been picked for this record yet.
 */
interface PhotoRowProps {
  product: PhotographedRecord;
  entry: PhotoEntry | undefined;
  onPick: () => void;
  onFile: (file: File) => void;
  onCancel: () => void;
}

/**
 * Goes through the states of a photo: no entry offers the picker, uploading shows a spinner, saved
 * shows a check mark. Whatever remains is either ready to save or failed, and both of these can be
 * cancelled.
 */
function RowStatus({ product, entry, onPick, onCancel }: PhotoRowProps) {
  if (!entry) {
    return (
      <POSButton variant="secondary" size="sm" aria-label={`${tr("Photo")} ${product.name}`} onClick={onPick}>
        <Camera aria-hidden size={16} />
        {tr("Photo")}
      </POSButton>
    );
  }

  // No cancel button is offered while the upload runs; it comes with the result.
  if (entry.status === "uploading")
    return (
      <LoaderCircle role="img" aria-label={tr("Upload en cours…")} size={20} className="me-3 animate-spin text-muted" />
    );
  if (entry.status === "saved")
    return <Check role="img" aria-label={tr("Enregistré")} size={20} className="me-3 text-success" />;

  return (
    <>
      {entry.status === "uploaded" ? (
        <span className="text-sm font-semibold text-success">{tr("Pret")}</span>
      ) : (
        <span role="alert" title={entry.error} className="flex max-w-48 items-center gap-1 text-xs text-error">
          <TriangleAlert aria-hidden size={16} className="shrink-0" />
          <span className="line-clamp-2">{entry.error || tr("Erreur")}</span>
        </span>
      )}
      <button
        type="button"
        title={tr("Annuler")}
        aria-label={`${tr("Annuler")} ${product.name}`}
        onClick={onCancel}
        className={ds.iconButton}
      >
        <X aria-hidden size={18} />
      </button>
    </>
  );
}

function PhotoRow(props: PhotoRowProps) {
  const { product, entry, onFile } = props;
  const [isOver, setOver] = useState(false);
  // The new photo goes before the stored one. An entry without a url, such as one still without a
  // result, falls back to the stored picture, which the row draws faded.
  const picture = resolveApiImageUrl(entry?.url || product.image);

  const onDrop = (event: DragEvent) => {
    // Otherwise the browser would handle the dropped file itself, for instance by opening it in
    // place of the page.
    event.preventDefault();
    setOver(false);
    // A drop of several files gives the row the first; a drop of something else, such as text, has
    // no file and is ignored.
    const file = event.dataTransfer.files[0];
    if (file) onFile(file);
  };

  return (
    // Dropping a file is a convenience for the mouse: the row's button does the same.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <li
      onDragOver={(event) => {
        // An element accepts a drop only if dragover is cancelled, so without this onDrop would
        // not run.
        event.preventDefault();
        setOver(true);
      }}
      onDragLeave={() => setOver(false)}
      onDrop={onDrop}
      className={cn(
        "flex min-h-16 items-center gap-3 border-b border-border py-2 [contain-intrinsic-height:64px] [content-visibility:auto]",
        isOver && "bg-action/12",
      )}
    >
      {picture ? (
        <img
          src={picture}
          alt=""
          loading="lazy"
          className={cn("size-12 shrink-0 rounded-sm bg-white object-cover", !entry?.url && "opacity-40")}
        />
      ) : (
        <span className="flex size-12 shrink-0 items-center justify-center rounded-sm bg-surface-2 text-light">
          <ImageOff aria-hidden size={20} />
        </span>
      )}
      <span className="min-w-0 flex-1">
        <span className="block break-words text-sm font-semibold">{product.name}</span>
        <span className="block text-xs text-muted tabular-nums">{shortAmount(product.price)}</span>
      </span>
      <RowStatus {...props} />
    </li>
  );
}

const setProductImage = (id: string, image: string) => updateProduct(id, { image });
/**
 * A function, so that the texts are translated when the dialog renders and not once when the
 * module loads.
 */
const productTexts = () => ({
  hint: tr('Glisse une photo sur un article ou clique pour selectionner. Ensuite "Enregistrer tout".'),
  allDone: tr("Tous les articles ont une photo."),
  noneFound: tr("Aucun article correspondant."),
});

/** Photos for many products in one go, or for other records that have one. */
export function BulkPhotoModal({
  products,
  write = setProductImage,
  texts = productTexts(),
  showOnlyWithoutImage = true,
  onClose,
  onCompleted,
}: BulkPhotoModalProps) {
  const photos = useBulkPhotos(write);
  const { entries, crop, readyCount, saving } = photos;
  const [onlyWithout, setOnlyWithout] = useState(showOnlyWithoutImage);
  const [search, setSearch] = useState("");
  const picker = useRef<HTMLInputElement>(null);
  // The record whose button was pressed last. All rows share one file input, which cannot tell by
  // itself whom the file is for.
  const [pickingFor, setPickingFor] = useState<string>();
  // What was without a photo when the tool opened keeps its row: its new photo is there to be seen.
  const [hadNone] = useState(() => new Set(products.filter(({ image }) => !image).map(({ id }) => id)));
  // Prepared once per render and then used for each product. An empty search matches everything.
  const matches = searchMatcher(search);
  // The checkbox goes by hadNone and not by the present image. A product that had none on opening
  // stays listed after its photo is saved, and one that had a photo appears once the box is
  // cleared.
  const shown = products.filter(
    ({ id, name, description }) => (!onlyWithout || hadNone.has(id)) && matches([name, description]),
  );

  // Tells the caller that something changed even if only part was saved. If four of five photos
  // are saved and isAll is false, onCompleted runs, the dialog stays open, and the guard gets
  // false as its answer.
  const save = async (): Promise<boolean> => {
    const { saved, isAll } = await photos.save();
    if (saved > 0) onCompleted();
    // A picture that was refused is still to be seen.
    if (isAll) onClose();
    return isAll;
  };

  // An upload under way counts as unsaved too, although readyCount may still be 0.
  useUnsavedGuard(readyCount > 0 || photos.isUploading, save);
  // For Escape, the header and the cancel button, so that each meets the guard. After a complete
  // save, onClose is called directly.
  const close = () => guardedNavigate(onClose);

  const onPicked = (event: ChangeEvent<HTMLInputElement>) => {
    const file = event.target.files?.[0];
    // Emptied after the file has been taken out, because a browser reports no change when the same
    // file is chosen twice in a row. Without this, a photo that was cancelled could not be picked
    // again at once.
    event.target.value = "";
    // Closing the picker without a choice leaves no file, and then nothing happens.
    if (file && pickingFor) void photos.take(pickingFor, file);
  };

  return (
    <DialogFrame label={tr("Photos en masse")} maxWidth="max-w-2xl" height="tall" onEscape={close}>
      <DialogHeader onClose={close}>
        <div className="min-w-0 flex-1">
          <h2 className={ds.text.dialogTitle}>{tr("Photos en masse")}</h2>
          <p className="text-sm text-muted">{texts.hint}</p>
        </div>
      </DialogHeader>
      <div className="flex shrink-0 flex-wrap items-center gap-x-4 gap-y-1 border-b border-border px-5 py-2">
        <SearchInput
          value={search}
          onChange={setSearch}
          onClear={() => setSearch("")}
          placeholder={tr("Rechercher...")}
          containerClassName="min-w-40 flex-1"
        />
        <label className="flex min-h-11 items-center gap-3 text-sm">
          <input
            type="checkbox"
            checked={onlyWithout}
            onChange={(event) => setOnlyWithout(event.target.checked)}
            className="size-5 accent-action"
          />
          {tr("Sans photo uniquement")}
        </label>
      </div>
      <DialogBody className="py-0">
        {shown.length === 0 && (
          <EmptyState icon={<ImageOff size={32} />} title={onlyWithout ? texts.allDone : texts.noneFound} />
        )}
        <ul>
          {shown.map((product) => (
            <PhotoRow
              key={product.id}
              product={product}
              entry={entries.get(product.id)}
              onFile={(file) => void photos.take(product.id, file)}
              onCancel={() => photos.drop(product.id)}
              onPick={() => {
                // Noted before the picker opens. The choice arrives in a later event, after a new
                // render, so onPicked sees this id.
                setPickingFor(product.id);
                picker.current?.click();
              }}
            />
          ))}
        </ul>
      </DialogBody>
      <footer className="flex shrink-0 flex-wrap items-center justify-between gap-2 border-t border-border px-5 py-3">
        {saving ? (
          <ProgressBar
            label={tr("Enregistrement...")}
            value={saving.done}
            max={saving.total}
            className="min-w-32 flex-1"
          />
        ) : (
          <p className="min-w-0 flex-1 text-sm text-muted">
            {readyCount > 0
              ? tr("{{p0}} photo(s) prete(s) a enregistrer", { p0: readyCount })
              : tr('Glisse ou clique sur "Photo" pour assigner.')}
          </p>
        )}
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" onClick={close}>
            {tr("Annuler")}
          </POSButton>
          <POSButton disabled={readyCount === 0 || saving !== undefined} onClick={() => void save()}>
            {saving && <LoaderCircle aria-hidden size={18} className="animate-spin" />}
            {tr("Enregistrer (")}
            {readyCount})
          </POSButton>
        </div>
      </footer>
      <input
        ref={picker}
        type="file"
        accept={ACCEPTED_IMAGE_TYPES}
        onChange={onPicked}
        className="hidden"
        tabIndex={-1}
        aria-hidden
      />
      {crop && (
        <ImageCropModal
          key={`${crop.productId}/${crop.file.name}/${crop.file.size}`}
          file={crop.file}
          onCancel={photos.cancelCrop}
          onConfirm={(file) => photos.upload(crop.productId, file)}
          onSkip={(file) => photos.upload(crop.productId, file)}
        />
      )}
    </DialogFrame>
  );
}
