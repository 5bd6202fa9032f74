/*
 * Checks that a build that throws ends as a refusal and leaves the queue running.
 */
import { expect, it } from 'vitest'
import { extrudeOutlines } from './extrusion-cache'

it('goes on with the next solid after one that cannot be built', async () => {
  const triangle = [
    { x: 0, y: 0 },
    { x: 10, y: 0 },
    { x: 0, y: 10 },
  ]
  // `null` for rings throws inside the builder, while the triangle already waits.
  const built = [null as never, [triangle]].map((rings, at) =>
    extrudeOutlines([{ key: `${at}`, outline: () => ({ rings }) }], { depth: 5 }, Number.POSITIVE_INFINITY),
  )
  const found = [[{ result: { ok: false } }], [{ result: { ok: true } }]]
  expect(await Promise.all(built)).toMatchObject(found)
})
