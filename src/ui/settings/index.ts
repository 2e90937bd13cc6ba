export { InputRow, type InputRowProps } from "./InputRow";
export { type PrinterEntry, PrinterRolePicker, type PrinterRolePickerProps } from "./PrinterRolePicker";
export { type Choice, SegmentedChoiceRow, type SegmentedChoiceRowProps } from "./SegmentedChoiceRow";
export { SettingsRow, type SettingsRowProps, SettingsSection, type SettingsSectionProps } from "./SettingsRow";
