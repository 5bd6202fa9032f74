/*
 * Runs the cache in a real page, where a caller without patience gets `pending` and can ask again
 * once it is told.
 */
import { expect, it, vi } from 'vitest'
import type { Extrusion } from '@/document/records'
import { buildExtrudedMesh } from './extruded-mesh'
import { extrudeOutlines, subscribeLateSolids } from './extrusion-cache'

const rings = [
  [
    { x: 0, y: 0 },
    { x: 100, y: 0 },
    { x: 100, y: 50 },
    { x: 0, y: 50 },
  ],
]
const outlines = [{ key: 'box', outline: () => ({ rings }) }]
const bevelled = (depth: number): Extrusion => ({ depth, bevelStyle: 'convex', bevelDepth: 4 })

it('builds off the page, and tells when a solid comes late', async () => {
  const tell = vi.fn()
  const unsubscribe = subscribeLateSolids(tell)
  expect(await extrudeOutlines(outlines, bevelled(30), 0)).toBe('pending')
  await vi.waitFor(() => expect(tell).toHaveBeenCalledTimes(1))
  // The same request now finds the solid that the first one left behind.
  expect(await extrudeOutlines(outlines, bevelled(30), 0)).toHaveLength(1)
  unsubscribe()
})

it('has another depth at once, and as if it were built for it', async () => {
  await extrudeOutlines(outlines, bevelled(30), Number.POSITIVE_INFINITY)
  // With a bevel of 4, any depth from 9 (2 × 4 + 1) is built as 9, so both come from the solid
  // held for 30.
  for (const depth of [80, 12]) {
    const [mesh] = (await extrudeOutlines(outlines, bevelled(depth), 0)) as { result: object }[]
    expect(mesh!.result).toEqual(buildExtrudedMesh({ rings, spec: bevelled(depth) }))
  }
})
