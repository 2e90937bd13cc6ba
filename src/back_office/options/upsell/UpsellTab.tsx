/*
 * Shows the upsell rules as cards and lets them be created, edited and deleted. The rules are
 * loaded separately from the products and categories, and the list stands inside CatalogueReady
 * because the cards look up category names. One piece of state decides whether the form is open
 * and for which rule. Saving closes the form and reloads the rules; a successful deletion reloads
 * them as well. Opening and cancelling the form go through guardedNavigate, since a form with
 * unsaved input may be on screen.
 */
import { Lightbulb, Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import type { CategoryRef } from "@/back_office/shared/catalogue/records";
import { useCatalogueLists } from "@/back_office/shared/catalogue/useCatalogueLists";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, EmptyState, PageBody, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { guardedNavigate } from "@/ui/unsaved";
import { CatalogueReady } from "../shared/CatalogueReady";
import { UpsellRuleForm } from "./UpsellRuleForm";
import { deleteUpsellRule, describeUpsellRule, fetchUpsellRules, type UpsellRule } from "./upsellRules";

interface RuleCardProps {
  rule: UpsellRule;
  categories: readonly CategoryRef[];
  onEdit: () => void;
  onDelete: () => void;
}

/**
 * A priority of 0, which is the form's default, shows no badge, while 5 shows "P5". The line below
 * joins the condition and the suggested names with an arrow, and adds the message in quotes if
 * there is one.
 */
const RuleCard = ({ rule, categories, onEdit, onDelete }: RuleCardProps) => (
  <li className={cn(ds.card, "flex items-center gap-3 p-3")}>
    <span className="flex size-11 shrink-0 items-center justify-center rounded-md bg-surface-2 text-muted max-sm:hidden">
      <Lightbulb aria-hidden size={20} />
    </span>
    <div className="min-w-0 flex-1">
      <p className="flex flex-wrap items-center gap-1.5">
        <span className="break-words font-semibold">{rule.name}</span>
        {rule.priority !== 0 && (
          <span className={cn(ds.badge.base, ds.badge.neutral, "py-0.5 tabular-nums")}>P{rule.priority}</span>
        )}
      </p>
      <p className="break-words text-sm text-muted">
        {describeUpsellRule(rule, categories)} → {rule.suggestedProducts.map(({ name }) => name).join(", ")}
        {rule.message && <em>{` "${rule.message}"`}</em>}
      </p>
    </div>
    <button
      type="button"
      title={tr("Modifier")}
      aria-label={`${tr("Modifier")} ${rule.name}`}
      onClick={onEdit}
      className={ds.iconButton}
    >
      <Pencil aria-hidden size={18} />
    </button>
    <button
      type="button"
      title={tr("Supprimer")}
      aria-label={`${tr("Supprimer")} ${rule.name}`}
      onClick={onDelete}
      className={ds.iconButton}
    >
      <Trash2 aria-hidden size={18} />
    </button>
  </li>
);

/** What the sales points suggest after something was ordered. */
export function UpsellTab() {
  const rules = useLoaded("upsell", fetchUpsellRules);
  const lists = useCatalogueLists(tr("Erreur de chargement"));
  const { products, categories } = lists;
  // Keeps a new rule from being started before the catalogue has loaded, when the form would have
  // no articles to tick.
  const isReady = lists.status === "ready";
  const { confirm, dialog } = useAdminConfirm();
  // Undefined means that the form is closed, and an object without a rule that it is open for a
  // new one. The turn is used as the form's React key: the form reads its rule into state only at
  // mount, so each opening needs a key that differs from the one on screen.
  const [target, setTarget] = useState<{ rule?: UpsellRule; turn: number }>();
  // With the form closed, the first opening gives turn 1. Choosing another rule while it is open
  // gives turn 2, so React discards the old form and mounts one with the new rule's values.
  // Choosing the same rule again also starts afresh. The count restarts after closing, which does
  // no harm because the old form is unmounted by then.
  const open = (rule?: UpsellRule) =>
    guardedNavigate(() => setTarget((current) => ({ ...(rule ? { rule } : {}), turn: (current?.turn ?? 0) + 1 })));

  const remove = async ({ id, name }: UpsellRule) => {
    // Nothing is sent unless the person confirms; the rule's name is passed along so that the
    // dialog can say which one is meant.
    if (!(await confirm(tr("Supprimer cette règle ?"), name, "danger"))) return;

    try {
      // Awaited before the message and the reload, so a failed deletion skips both and the card
      // stays in the list.
      await deleteUpsellRule(id);
      toast(tr("Règle supprimée"), "success");
      rules.reload();
    } catch {
      // The card calls remove without awaiting it, so a rejection let through here would end up
      // unhandled.
      toast(tr("Erreur"), "error");
    }
  };

  return (
    <PageBody>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h2 className={cn(ds.text.dialogTitle, "flex items-center gap-2")}>
          <Lightbulb aria-hidden size={20} />
          {tr("Upsell")} {rules.value && <span className="text-muted tabular-nums">({rules.value.length})</span>}
        </h2>
        <POSButton variant="action" size="sm" disabled={!isReady} onClick={() => open()} className="px-4">
          <Plus aria-hidden size={18} />
          {tr("Nouvelle règle")}
        </POSButton>
      </div>
      <p className="text-sm text-muted">
        {tr(
          "Proposez des produits complémentaires sur la borne après un ajout au panier. Si plusieurs règles correspondent, celle de priorité la plus haute est affichée.",
        )}
      </p>
      {target && (
        <UpsellRuleForm
          key={target.turn}
          rule={target.rule}
          products={products}
          categories={categories}
          onClose={() => setTarget(undefined)}
          onSaved={() => {
            // The form still holds the values from before the save as its baseline. Closing it
            // makes the next edit start from the reloaded rule instead.
            setTarget(undefined);
            rules.reload();
          }}
        />
      )}
      <CatalogueReady lists={lists}>
        <LoadedList
          of={rules}
          empty={
            <EmptyState
              icon={<Lightbulb size={40} />}
              title={tr("Aucune règle upsell")}
              description={tr("Créez une règle pour suggérer des produits complémentaires.")}
            />
          }
        >
          {(list) => (
            <ul className="flex flex-col gap-2">
              {list.map((rule) => (
                <RuleCard
                  key={rule.id}
                  rule={rule}
                  categories={categories}
                  onEdit={() => open(rule)}
                  onDelete={() => void remove(rule)}
                />
              ))}
            </ul>
          )}
        </LoadedList>
      </CatalogueReady>
      {dialog}
    </PageBody>
  );
}
