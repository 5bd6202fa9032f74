/** As `map`, for lists whose length is known: the answer has the same. */
export function mapTuple<const Tuple extends readonly unknown[], Result>(
  tuple: Tuple,
  change: (entry: Tuple[number], index: number) => Result,
): { -readonly [At in keyof Tuple]: Result } {
  return tuple.map(change) as { -readonly [At in keyof Tuple]: Result }
}
