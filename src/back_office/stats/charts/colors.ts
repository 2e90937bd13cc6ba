/** The theme's own colours, so that charts follow the light, the dark and the brand theme. */
export const CHART_COLORS = {
  action: "var(--color-action)",
  actionStrong: "var(--color-action-strong)",
  success: "var(--color-success)",
  warning: "var(--color-warning-solid)",
  error: "var(--color-error)",
  info: "var(--color-info-solid)",
  textMain: "var(--color-main)",
  textMuted: "var(--color-muted)",
  textLight: "var(--color-light)",
  border: "var(--color-border)",
  surface2: "var(--color-surface-2)",
} as const;

const PAYMENT_COLORS: Readonly<Record<string, string>> = {
  CASH: CHART_COLORS.action,
  CARD: CHART_COLORS.info,
  COUNTER: CHART_COLORS.textMuted,
  MEAL_VOUCHER: CHART_COLORS.warning,
};

export const getPaymentMethodColor = (method: string): string => PAYMENT_COLORS[method] ?? CHART_COLORS.textLight;

/** From 8 % of the action colour for an empty cell to 93 % for the strongest, also where a browser mixes no colours. */
export const getHeatStyle = (ratio: number) => ({
  background: CHART_COLORS.action,
  opacity: 0.08 + 0.85 * Math.min(1, Math.max(0, ratio)),
});
