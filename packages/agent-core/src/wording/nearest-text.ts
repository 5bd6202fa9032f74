/**
 * The candidate with the fewest edits to the word, at most one edit for every three of its characters;
 * the earlier one when two are equally near. `swapCost` is what exchanging two neighbouring characters costs.
 */
export function nearestText(word: string, candidates: Iterable<string>, swapCost: 1 | 2): string | undefined {
  let allowed = Math.max(1, Math.floor(word.length / 3))
  let best: string | undefined
  for (const candidate of candidates) {
    // A difference in length alone costs that many edits; this also keeps very long words cheap.
    if (Math.abs(word.length - candidate.length) > allowed) continue
    const distance = editDistance(word, candidate, swapCost)
    if (distance > allowed) continue
    best = candidate
    allowed = distance - 1
  }
  return best
}

/** Insertions, deletions and replacements that turn one text into the other, whatever the letters' case. */
function editDistance(from: string, to: string, swapCost: 1 | 2): number {
  const a = from.toLowerCase()
  const b = to.toLowerCase()
  let beforeLast: number[] = []
  let last = Array.from({ length: b.length + 1 }, (_, column) => column)
  for (let row = 1; row <= a.length; row++) {
    const current = [row]
    for (let column = 1; column <= b.length; column++) {
      let cost = Math.min(
        last[column]! + 1,
        current[column - 1]! + 1,
        last[column - 1]! + (a[row - 1] === b[column - 1] ? 0 : 1),
      )
      const isSwap = row > 1 && column > 1 && a[row - 1] === b[column - 2] && a[row - 2] === b[column - 1]
      if (isSwap) cost = Math.min(cost, beforeLast[column - 2]! + swapCost)
      current.push(cost)
    }
    beforeLast = last
    last = current
  }
  return last[b.length]!
}
