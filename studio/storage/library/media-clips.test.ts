/*
 * Checks that forgetting clip addresses reaches into the undo history too, for a clip on the main
 * timeline and for one inside a compound clip.
 */
import { expect, it } from 'vitest'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { stepEditorHistory } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { forgetClipAddresses } from './media-clips'

it('brings no address of an old file back with undo, wherever the clip lies', () => {
  const copy = { mediaId: 'film', src: 'blob:old', isReversed: true, reverseConformSrc: 'blob:old-copy' }
  fillTimeline({ items: [makeClip('a', 'V1', 0, 50, copy), makeClip('b', 'V1', 50, 90, copy)] })
  // Moves `b` off the main timeline, so that the past and the present hold it in different places.
  const scene = createCompoundClip('Scene', ['b']) as string
  updateItem('a', { label: 'Renamed' })
  forgetClipAddresses(new Set(['film']))

  const clip = (id: string) => ItemsStore.getState().itemById.get(id)
  // This takes back the renaming: forgetting the addresses made no undo step of its own.
  stepEditorHistory('undo')
  expect(clip('a')).toMatchObject({ label: 'a', isReversed: true })
  expect(clip('a')).not.toHaveProperty('reverseConformSrc')
  stepEditorHistory('undo')
  expect(clip('b')).not.toHaveProperty('src')
  stepEditorHistory('redo')
  // The redo has put `b` back inside the scene, which must be entered before ItemsStore shows it.
  CompositionNavigationStore.getState().enterComposition(scene)
  expect(clip('b')).not.toHaveProperty('src')
})
