/** A whole library at once would not fit into the memory of the model. */
const MOST_AT_ONCE = 32

/** One vector of unit length for each thing, in their order. */
export async function embedInGroups<Thing>(
  things: readonly Thing[],
  embed: (group: Thing[]) => Promise<Float32Array>,
): Promise<Float32Array[]> {
  const vectors: Float32Array[] = []
  for (let start = 0; start < things.length; start += MOST_AT_ONCE) {
    const group = things.slice(start, start + MOST_AT_ONCE)
    const values = await embed(group)
    const length = values.length / group.length
    for (let row = 0; row < group.length; row++) {
      vectors.push(toUnitLength(values.subarray(row * length, (row + 1) * length)))
    }
  }
  return vectors
}

function toUnitLength(vector: Float32Array): Float32Array {
  const length = Math.hypot(...vector) || 1
  return vector.map((value) => value / length)
}
