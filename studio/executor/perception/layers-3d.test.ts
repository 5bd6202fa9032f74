/*
 * Places layers through one camera in a single scene: a 3D card, a flat child that hangs on it, a
 * card behind the camera, an unrelated flat layer and a card that crosses the camera's plane.
 */
import { expect, it } from 'vitest'
import { normalizeCamera } from '@/document/records/scene-3d'
import { makeLayer, makeView } from '../review-fixture'
import { placeIn3D } from './layers-3d'

const BOX = { x: 0, y: 0, width: 160, height: 100, rotation: 0, opacity: 1 }
const card = (id: string, transform: object) =>
  makeLayer(id, 'shape', { threeD: true, transform: { ...BOX, ...transform } })

it('tells where the camera sees 3D layers and what hangs on them', () => {
  const child = makeLayer('child', 'shape', {
    transform: { ...BOX, width: 80, height: 50 },
    transformParent: {
      parentItemId: 'host',
      childWorldReference: BOX,
      parentReference: BOX,
      childLocalReference: BOX,
    },
  })
  const view = makeView([
    makeLayer('camera', 'camera', {
      camera: normalizeCamera({ kind: 'one-node', zoom: 400 }),
      transform: { ...BOX, z: -400 },
    }),
    ...[card('host', { z: 400 }), child, card('behind', { z: -500 }), makeLayer('flat', 'shape')],
    card('passing', { rotationY: 90, width: 1000 }),
  ])
  const placeOf = (id: string) => placeIn3D(view.items.find((item) => item.id === id)!, view, 0)
  const widthOf = (id: string) => {
    // The first two corners of a quad are the ends of its top edge.
    const [left, right] = placeOf(id)!.quad
    return right.x - left.x
  }
  // The camera stands at z -400 with zoom 400, so the host at z 400 is 800 away and shrinks to 400
  // / 800: 160 becomes 80, and the child's 80 becomes 40.
  expect([widthOf('host'), widthOf('child')]).toEqual([expect.closeTo(80), expect.closeTo(40)])
  expect(placeOf('behind')?.projected).toEqual({ behindCamera: true, nearClipped: false })
  expect(placeOf('flat')).toBeUndefined()

  // Its near edge passes the camera: what is left of it reaches far beyond the picture.
  const passing = placeOf('passing')!
  // Turned by 90 degrees, the card of 1000 reaches 500 towards a camera that is 400 away.
  expect(passing.projected).toEqual({ behindCamera: false, nearClipped: true })
  expect(passing.quad[2].y - passing.quad[0].y).toBeGreaterThan(view.height)
})
