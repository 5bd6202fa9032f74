/*
 * Checks that previewed positions change only at `beginFrame`, which takes the store's state for
 * all reads until its next call.
 */
import { expect, it } from 'vitest'
import { makeSolid } from '../frame/frame-fixture'
import { openLiveLayers } from './live-layers'
import { openTestProject } from './open-project-fixture'
import { PreviewOverrideStore } from './preview-override-store'

it('keeps dragged layers together in a frame that is drawn while the hand moves on', () => {
  openTestProject({ width: 16, height: 9 }, { items: [makeSolid('one', ''), makeSolid('other', '')] })
  const { beginFrame, getPreviewTransformOverride: placeOf } = openLiveLayers()
  const drag = (x: number) =>
    PreviewOverrideStore.getState().setTransformPreview({ one: { x }, other: { x } })
  drag(10)
  beginFrame?.()
  expect(placeOf?.('one')).toEqual({ x: 10 })
  drag(20)
  // The store holds 20 by now, but the frame begun at 10 is still current, so both layers must
  // answer 10.
  expect(placeOf?.('other')).toEqual({ x: 10 })
  beginFrame?.()
  expect(placeOf?.('other')).toEqual({ x: 20 })
})
