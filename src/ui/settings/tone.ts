import "./tones.css";

/** People find a part of the back office by its colour before they read its name. */
export type Tone =
  | "reglages"
  | "amber"
  | "blue"
  | "borne"
  | "stats"
  | "coral"
  | "clients"
  | "equipes"
  | "stock"
  | "ventes"
  | "ink";

/** The background of a white icon. */
export const toneBackground = (tone: Tone) => ({
  backgroundImage: `linear-gradient(to bottom, var(--tone-${tone}-from), var(--tone-${tone}-to))`,
});
