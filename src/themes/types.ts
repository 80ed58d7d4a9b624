/** A living theme, as the folders below see it through `QZ`. */
export interface LivingTheme {
  /** The theme may draw again: the sheet that dimmed it has closed, or the window shows again. */
  wake(): void;
}
