import type { ExtrudedMesh } from '../pass/records'

/** What a closed mesh has none of, beside its triangles. */
export interface MeshCheck {
  triangles: number
  /** Of one triangle alone. */
  openEdges: number
  /** Of more than two. */
  nonManifoldEdges: number
  /** Of two that run the same way. */
  misorientedEdges: number
}

/** px under which two corners are one. */
const WELD = 1e-3

export function checkMeshClosure({
  positions,
  indices,
}: Pick<ExtrudedMesh, 'positions' | 'indices'>): MeshCheck {
  const ids = new Map<string, number>()
  const welded = Array.from({ length: positions.length / 3 }, (_, vertex) => {
    const key = [0, 1, 2].map((axis) => Math.round(positions[vertex * 3 + axis]! / WELD)).join()
    const id = ids.get(key) ?? ids.size
    ids.set(key, id)
    return id
  })
  const edges = new Map<string, [forward: number, backward: number]>()
  let triangles = 0
  for (let at = 0; at + 2 < indices.length; at += 3) {
    const corners = [0, 1, 2].map((corner) => welded[indices[at + corner]!]!)
    if (new Set(corners).size < 3) continue
    triangles++
    for (const [corner, from] of corners.entries()) {
      const to = corners[(corner + 1) % 3]!
      const key = from < to ? `${from}-${to}` : `${to}-${from}`
      const uses = edges.get(key) ?? [0, 0]
      uses[from < to ? 0 : 1]++
      edges.set(key, uses)
    }
  }
  const all = [...edges.values()]
  const count = (test: (uses: [number, number]) => boolean) => all.filter(test).length
  return {
    triangles,
    openEdges: count(([forward, backward]) => forward + backward === 1),
    nonManifoldEdges: count(([forward, backward]) => forward + backward > 2),
    misorientedEdges: count(([forward, backward]) => forward + backward === 2 && forward !== 1),
  }
}
