type EntryOf<Table> = Table extends unknown
  ? { [Key in keyof Table & string]-?: [key: Key, value: Exclude<Table[Key], undefined>] }[keyof Table &
      string]
  : never

/** As `Object.entries`, for a table whose type names all that it holds. */
export function entriesOf<Table extends object>(table: Table): EntryOf<Table>[] {
  return Object.entries(table) as EntryOf<Table>[]
}
