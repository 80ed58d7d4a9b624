/** The build turns a PO file into a table from the hash of an English text to its translation. */
declare module '*.po' {
  const table: Readonly<Record<string, string>>;
  export default table;
}
