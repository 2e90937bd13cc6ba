import { tr } from "@/i18n";
import { StickySaveBar } from "@/ui/kit";
import { InputRow, SegmentedChoiceRow, SettingsRow, SettingsSection } from "@/ui/settings";
import { useUnsavedGuard } from "@/ui/unsaved";
import { KIOSK_OPTION_COLUMNS, KIOSK_PRODUCT_COLUMNS } from "./kioskDisplayForm";
import { useKioskSettings } from "./useKioskSettings";

/** What the kiosks show while nobody orders, and how their catalogue is laid out. */
export function KioskSettings() {
  const { form, loading, failed, saving, dirty, load, patch, save } = useKioskSettings();
  useUnsavedGuard(dirty, save);

  if (loading) {
    return (
      <SettingsSection>
        <SettingsRow label={<span className="block h-4 w-40 animate-pulse rounded-sm bg-surface-2" />} />
      </SettingsSection>
    );
  }

  if (failed || !form) {
    return (
      <SettingsSection>
        <SettingsRow
          tone="danger"
          label={tr("Impossible de charger les réglages de la borne")}
          description={tr("Vérifie la connexion au serveur puis réessaie.")}
        />
        <SettingsRow label={tr("Réessayer")} onClick={load} />
      </SettingsSection>
    );
  }

  return (
    <div className="flex flex-col gap-6">
      <SettingsSection
        title={tr("Écran de veille")}
        footer={tr(
          "Après ce délai sans action, la borne revient à l'écran d'accueil. 0 désactive le retour automatique.",
        )}
      >
        <InputRow
          label={tr("Retour à l'accueil après (secondes)")}
          inputMode="decimal"
          value={form.idleTimeout}
          onChange={({ target }) => patch({ idleTimeout: target.value.replaceAll(/\D/g, "").slice(0, 4) })}
        />
      </SettingsSection>
      <SettingsSection title={tr("Écran d'accueil")}>
        <InputRow
          label={tr("Titre")}
          maxLength={120}
          placeholder={tr("Ex. Bienvenue")}
          value={form.attractTitle}
          onChange={({ target }) => patch({ attractTitle: target.value })}
        />
        <InputRow
          label={tr("Sous-titre")}
          maxLength={160}
          placeholder={tr("Ex. Commandez ici")}
          value={form.attractSubtitle}
          onChange={({ target }) => patch({ attractSubtitle: target.value })}
        />
        <InputRow
          label={tr("Texte du bouton")}
          maxLength={60}
          placeholder={tr("Ex. Toucher pour commander")}
          value={form.attractButtonText}
          onChange={({ target }) => patch({ attractButtonText: target.value })}
        />
        <SegmentedChoiceRow
          label={tr("Position du texte")}
          options={[
            { value: "top", label: tr("Haut") },
            { value: "center", label: tr("Centre") },
            { value: "bottom", label: tr("Bas") },
          ]}
          value={form.attractContentPosition}
          onChange={(attractContentPosition) => patch({ attractContentPosition })}
        />
      </SettingsSection>
      <SettingsSection title={tr("Affichage de la borne")}>
        <SegmentedChoiceRow
          label={tr("Produits par ligne")}
          options={KIOSK_PRODUCT_COLUMNS.map((value) => ({ value, label: value === 0 ? tr("Auto") : String(value) }))}
          value={form.kioskProductColumns}
          onChange={(kioskProductColumns) => patch({ kioskProductColumns })}
        />
        <SegmentedChoiceRow
          label={tr("Options par ligne")}
          options={KIOSK_OPTION_COLUMNS.map((value) => ({ value, label: String(value) }))}
          value={form.kioskOptionColumns}
          onChange={(kioskOptionColumns) => patch({ kioskOptionColumns })}
        />
        <SegmentedChoiceRow
          label={tr("Image des options")}
          options={[
            { value: "contain", label: tr("Entière") },
            { value: "cover", label: tr("Remplie") },
          ]}
          value={form.kioskOptionImageFit}
          onChange={(kioskOptionImageFit) => patch({ kioskOptionImageFit })}
        />
        <SegmentedChoiceRow
          label={tr("Forme des boutons")}
          options={[
            { value: "square", label: tr("Carrés") },
            { value: "rounded", label: tr("Arrondis") },
            { value: "pill", label: tr("Pilule") },
          ]}
          value={form.buttonRadius}
          onChange={(buttonRadius) => patch({ buttonRadius })}
        />
      </SettingsSection>
      <StickySaveBar dirty={dirty} saving={saving} onSave={() => void save().catch(() => undefined)} />
    </div>
  );
}
