/** A text that begins like a formula would be run by the spreadsheet that opens the file: the apostrophe makes it a text. */
export const spreadsheetText = (text: string): string => text.replace(/^(?=[=+\-@\t\r])/, "'");
