/**
 * 64 bits in 16 hexadecimal digits from two interleaved 32-bit mixes. Stored results are found by it:
 * another formula would lose them all.
 */
export function shortTextHash(text: string): string {
  let high = 0xdeadbeef
  let low = 0x41c6ce57
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index)
    high = Math.imul(high ^ unit, 2654435761)
    low = Math.imul(low ^ unit, 1597334677)
  }
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909)
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909)
  return hexWord(low) + hexWord(high)
}

function hexWord(word: number): string {
  return (word >>> 0).toString(16).padStart(8, '0')
}
