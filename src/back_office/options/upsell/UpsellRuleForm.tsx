/*
 * Edits one upsell rule, or creates one when no rule is given, in a card within the page. The
 * values taken at mount are kept beside the edited ones: they tell whether anything is unsaved and
 * are the starting point handed to an update. Suggested articles that are absent from the product
 * list are dropped from the display and from what is saved. Since the values are read once, a
 * parent that switches to another rule has to remount the form with a new key.
 */
import { useEffect, useId, useRef, useState } from "react";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { Field } from "@/back_office/shared/Field";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { toast } from "@/core/notify/notifStore";
import { formatAmount, tr } from "@/i18n";
import { CloseButton, cn, ds, POSButton } from "@/ui/kit";
import { RefusedEntry } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { ChoiceChips } from "../shared/ChoiceChips";
import { useCreateOnce } from "../shared/createOnce";
import {
  EMPTY_UPSELL_FORM,
  fetchUpsellRules,
  MAX_SUGGESTIONS,
  updateUpsellRule,
  UPSELL_PATH,
  upsellBody,
  type UpsellForm,
  upsellForm,
  type UpsellRule,
} from "./upsellRules";

interface UpsellRuleFormProps {
  /** None for a new rule. */
  rule: UpsellRule | undefined;
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  onClose: () => void;
  onSaved: () => void;
}

/**
 * The choice itself lives in the parent: onChange receives the complete new list of ids. A newly
 * ticked article is appended, so the list keeps the order of ticking.
 */
function Suggestions({
  products,
  chosen,
  onChange,
}: {
  products: readonly AdminProduct[];
  chosen: readonly string[];
  onChange: (ids: string[]) => void;
}) {
  // At the limit only the unticked boxes are disabled, so a suggestion can still be exchanged by
  // unticking one first. Using >= also covers a list that arrives with more than the limit.
  const isFull = chosen.length >= MAX_SUGGESTIONS;
  // What is suggested already would stand somewhere in a long list.
  const [first] = useState(() => new Set(chosen));
  // The order follows the choice at mount, not the current one, so a row does not jump away when
  // it is ticked. With articles A, B, C, D and C chosen at first, the order is C, A, B, D, and it
  // stays so after A is ticked.
  const ordered = [...products.filter(({ id }) => first.has(id)), ...products.filter(({ id }) => !first.has(id))];

  return (
    <Field label={`${tr("Produits proposés * (")}${chosen.length}/${MAX_SUGGESTIONS})`}>
      <div
        role="group"
        aria-label={tr("Produits proposés")}
        className="grid max-h-72 gap-2 overflow-y-auto overscroll-contain p-0.5 sm:grid-cols-2 lg:grid-cols-3"
      >
        {ordered.map(({ id, name, price }) => {
          const isChosen = chosen.includes(id);
          const isDisabled = isFull && !isChosen;

          return (
            <label
              key={id}
              className={cn(
                "flex min-h-11 items-center gap-3 rounded-md border px-3 py-1.5 text-sm",
                isChosen ? "border-action-text bg-action/10" : "border-border",
                isDisabled && "opacity-45",
              )}
            >
              <input
                type="checkbox"
                checked={isChosen}
                disabled={isDisabled}
                onChange={() => onChange(isChosen ? chosen.filter((other) => other !== id) : [...chosen, id])}
                className="size-5 shrink-0 accent-action"
              />
              <span className="min-w-0 flex-1 break-words font-semibold">{name}</span>
              <span className="text-muted tabular-nums">{formatAmount(price)}</span>
            </label>
          );
        })}
      </div>
    </Field>
  );
}

export function UpsellRuleForm({ rule, products, categories, onClose, onSaved }: UpsellRuleFormProps) {
  const id = useId();
  // Kept in state without a setter, so that a later render with a fresh rule object cannot move
  // the baseline that the edits are compared with.
  const [loaded] = useState(() => (rule ? upsellForm(rule) : EMPTY_UPSELL_FORM));
  const [form, setForm] = useState(loaded);
  const createOnce = useCreateOnce(UPSELL_PATH, fetchUpsellRules);
  // An article that left the menu would hold a place that nobody sees.
  const suggested =
    products.length === 0
      ? form.suggestedProductIds
      : form.suggestedProductIds.filter((each) => products.some((product) => product.id === each));
  // This is what gets saved, as opposed to what was typed. If the form holds [a, b, c] and b is no
  // longer among the products, the suggestions become [a, c], the counter shows 2 and a place is
  // free again. An empty product list filters nothing, because it would otherwise wipe out every
  // suggestion.
  const written = { ...form, suggestedProductIds: suggested };
  // Merges into the latest state instead of the rendered one, so two changes made before the next
  // render do not overwrite each other.
  const set = (changes: Partial<UpsellForm>) => setForm((current) => ({ ...current, ...changes }));
  const frame = useRef<HTMLElement>(null);
  // It opens above a list that may be scrolled far down.
  useEffect(() => {
    // "nearest" leaves the page where it is when the card is already in view. The second optional
    // call tolerates environments without scrollIntoView, such as jsdom.
    void frame.current?.scrollIntoView?.({ block: "nearest" });
  }, []);

  // The comparison uses the raw form, not the filtered one, so an article that left the menu does
  // not by itself make an untouched form count as unsaved.
  const { isSaving, save } = useGuardedSave({
    isDirty: JSON.stringify(form) !== JSON.stringify(loaded),
    // The steps depend on their order: a refusal or a failed request throws before the success
    // message and onSaved, so the parent is not told to close the form.
    write: async () => {
      // Tests the filtered suggestions. A rule whose suggested articles have all gone from a
      // non-empty product list is refused until another one is ticked.
      if (form.name.trim() === "" || suggested.length === 0)
        throw new RefusedEntry(tr("Nom et au moins un produit propose requis"));
      // An update needs the values at opening as well as the new ones, to tell what this person
      // changed. A new rule has no earlier state, so its body alone is sent.
      if (rule) await updateUpsellRule(rule.id, loaded, written);
      else await createOnce(upsellBody(written));
      toast(tr("Règle upsell enregistrée"), "success");
      onSaved();
    },
  });

  const title = rule ? tr("Modifier la règle") : tr("Nouvelle règle upsell");

  return (
    <section ref={frame} aria-label={title} className={cn(ds.card, "flex flex-col gap-4 p-4")}>
      <h3 className={ds.text.dialogTitle}>{title}</h3>
      <input
        autoFocus
        aria-label={tr("Nom de la règle")}
        value={form.name}
        onChange={(event) => set({ name: event.target.value })}
        placeholder={tr("Nom de la règle")}
        className={ds.form.input}
      />
      <Field label={tr("Déclencheur : laisser vide pour proposer après n'importe quel ajout")} htmlFor={`${id}trigger`}>
        <select
          id={`${id}trigger`}
          value={form.triggerProductId}
          onChange={(event) => set({ triggerProductId: event.target.value })}
          className={cn(ds.select, "w-full")}
        >
          <option value="">{tr("-- Toujours proposer --")}</option>
          {products.map((product) => (
            <option key={product.id} value={product.id}>
              {product.name}
            </option>
          ))}
        </select>
      </Field>
      <Field label={`${tr("... ou si l'article appartient à ces catégories (")}${form.triggerCategoryIds.length})`}>
        <ChoiceChips
          label={tr("Catégories")}
          choices={categories}
          chosen={form.triggerCategoryIds}
          onChange={(triggerCategoryIds) => set({ triggerCategoryIds })}
        />
      </Field>
      <Suggestions
        products={products}
        chosen={suggested}
        onChange={(suggestedProductIds) => set({ suggestedProductIds })}
      />
      <div className="flex flex-wrap items-end gap-3">
        <input
          aria-label={tr("Message")}
          value={form.message}
          onChange={(event) => set({ message: event.target.value })}
          placeholder={tr("Message (ex: Envie d'une boisson ?)")}
          className={cn(ds.form.input, "min-w-48 flex-1")}
        />
        <label
          className="flex items-center gap-2 text-sm font-semibold"
          title={tr("Si plusieurs règles correspondent, celle de priorité la plus haute gagne")}
        >
          {tr("Priorité")}
          <input
            type="number"
            value={form.priority}
            onChange={(event) => set({ priority: event.target.value })}
            className={cn(ds.form.input, "w-24")}
          />
        </label>
        <div className="ms-auto flex gap-2">
          <CloseButton
            label={tr("Annuler")}
            onClick={() => guardedNavigate(onClose)}
            className="border border-border"
          />
          <POSButton variant="action" size="sm" disabled={isSaving} onClick={() => void save()} className="px-5">
            {rule ? tr("Enregistrer") : tr("Créer")}
          </POSButton>
        </div>
      </div>
    </section>
  );
}
