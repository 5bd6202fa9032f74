import { beforeEach, expect, test, vi } from 'vitest'
import { notices } from '@/base/notices'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { ClipClipboardStore } from './clip-clipboard'

const { copyClips, pasteClips } = ClipClipboardStore.getState()

beforeEach(() => {
  fillTimeline({
    items: [
      makeClip('shot', 'V1', 50, 100, { linkedGroupId: 'pair' }),
      makeClip('sound', 'A1', 50, 100, { linkedGroupId: 'pair' }),
      makeClip('later', 'V1', 300, 400),
    ],
    keyframes: [
      {
        itemId: 'shot',
        animationVersion: 2,
        properties: [
          { property: 'opacity', keyframes: [{ id: 'key', frame: 3, value: 0, easing: 'linear' }] },
        ],
      },
    ],
  })
})

test('copies keep their tracks, their link among themselves and their keys', () => {
  copyClips(['shot', 'sound'])
  pasteClips(120)
  expect([spansOnTrack('V1')[1], spansOnTrack('A1')[1]]).toEqual([
    [120, 170],
    [120, 170],
  ])
  const [shot, sound] = SelectionStore.getState().selectedItemIds.map(
    (id) => ItemsStore.getState().itemById.get(id)!,
  )
  expect(shot!.linkedGroupId).toBe(sound!.linkedGroupId)
  expect(shot!.linkedGroupId).not.toBe('pair')
  expect(KeyframesStore.getState().keyframesByItemId.get(shot!.id)?.properties[0]?.keyframes[0]?.frame).toBe(
    3,
  )
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

test('where the track is taken, a new one keeps the time', () => {
  copyClips(['shot'])
  pasteClips(320)
  const [id] = SelectionStore.getState().selectedItemIds
  const copy = ItemsStore.getState().itemById.get(id!)!
  expect([copy.from, copy.trackId === 'V1']).toEqual([320, false])
  expect(ItemsStore.getState().tracks).toHaveLength(3)
})

test('a compound clip stays out of its own composition, and the rest is pasted', () => {
  const told = vi.spyOn(notices, 'warning').mockImplementation(() => '')
  createCompoundClip('Inner', ['shot'])
  const { items } = ItemsStore.getState()
  copyClips(items.map((item) => item.id))
  const { compositionId } = items.find((item) => item.type === 'composition')!
  CompositionNavigationStore.getState().enterComposition(compositionId!)
  pasteClips(500)
  const pasted = ItemsStore.getState().items.filter((item) => item.from >= 500)
  expect(pasted.map((item) => item.label)).toEqual(['later'])
  expect(told).toHaveBeenCalledOnce()
})

test('a graphic of another project is refused in words', () => {
  const told = vi.spyOn(notices, 'error').mockImplementation(() => '')
  const scene = { projectId: 'elsewhere' }
  ItemsStore.getState()._addItem({ ...makeClip('title', 'V1', 0, 40), type: 'graphic', scene } as never)
  copyClips(['title'])
  pasteClips(500)
  expect(told).toHaveBeenCalledWith('Open a project before pasting a graphic.')
  expect(spansOnTrack('V1')).toHaveLength(3)
})
