/** The build makes a table of a PO file: the hash of an English text → its translation. */
declare module '*.po' {
  const table: Readonly<Record<string, string>>;
  export default table;
}
