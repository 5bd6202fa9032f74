/*
 * Checks what the clip clipboard brings along when it pastes into the same timeline, after an
 * undo, inside a composition or in another project. The clipboard is a store apart from the
 * document, so a test can copy, exchange the contents of the document stores and paste from what
 * was held. Fixtures fill those stores directly, and the results are read from them: tracks,
 * links, keyframes, compositions, transitions and shaders. Pasted clips are found through the
 * selection, which a paste moves to its copies, or by a start at frame 500 or later.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { notices } from '@/base/notices'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { removeItems } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { CustomShaderDefinition, Project, TimelineItem, Transition } from '@/document/records'
import { splitItem } from '@/editing/clips/split'
import { ClipClipboardStore } from './clip-clipboard'

/**
 * Taken out once for all tests; the clipboard is not emptied between them, so each test copies
 * before it pastes.
 */
const { copyClips, copyTransition, pasteClips, pasteTransition } = ClipClipboardStore.getState()

// A linked pair from 50 to 100 with a key on its picture, and a later clip that leaves room
// between 100 and 300.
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
  // Both clips are 50 frames long, so they reach from 120 to 170.
  pasteClips(120)
  expect([spansOnTrack('V1')[1], spansOnTrack('A1')[1]]).toEqual([
    [120, 170],
    [120, 170],
  ])
  const [shot, sound] = SelectionStore.getState().selectedItemIds.map(
    (id) => ItemsStore.getState().itemById.get(id)!,
  )
  // The copies are linked to each other under a new group; with the old one they would also be
  // tied to their originals.
  expect(shot!.linkedGroupId).toBe(sound!.linkedGroupId)
  expect(shot!.linkedGroupId).not.toBe('pair')
  // Key frames count from the start of their clip, so 3 stays 3 although the copy begins
  // elsewhere.
  expect(KeyframesStore.getState().keyframesByItemId.get(shot!.id)?.properties[0]?.keyframes[0]?.frame).toBe(
    3,
  )
  // Clips, links and keys arrive as one step, so a single undo takes the paste back.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

test('what is left of a matte cuts out a layer that was copied before the rest went', () => {
  ItemsStore.getState()._updateItem('shot', { trackMatte: { itemId: 'later', mode: 'alpha' } })
  copyClips(['shot'])
  // The part from 350 on gets an id of its own, while the front keeps the old one and is removed
  // next. The copied matte then names a clip that no longer exists, and the paste has to find the
  // piece that is left.
  splitItem('later', 350)
  const left = ItemsStore.getState().items.find(({ from }) => from === 350)!
  removeItems(['later'])
  pasteClips(360)
  const copy = ItemsStore.getState().itemById.get(SelectionStore.getState().selectedItemIds[0]!)!
  expect(copy.trackMatte?.itemId).toBe(left.id)
})

test('where the track is taken, a new one keeps the time', () => {
  copyClips(['shot'])
  // Frame 320 lies within the later clip on V1. The copy keeps its time and moves to a third track
  // instead of being shifted or overwriting.
  pasteClips(320)
  const [id] = SelectionStore.getState().selectedItemIds
  const copy = ItemsStore.getState().itemById.get(id!)!
  expect([copy.from, copy.trackId === 'V1']).toEqual([320, false])
  expect(ItemsStore.getState().tracks).toHaveLength(3)
})

test('a compound clip that was copied before its making was undone brings layers of its own', () => {
  createCompoundClip('Inner', ['shot'])
  copyClips(SelectionStore.getState().selectedItemIds)
  // Takes away the composition that the copied clip refers to and puts the shot back on the
  // timeline, so the clipboard has to have kept the layers itself.
  stepEditorHistory('undo')
  pasteClips(500)
  const layers = CompositionsStore.getState().compositions.flatMap(({ items }) => items)
  expect(layers.map(({ label }) => label)).toContain('shot')
  // The shot is on the timeline again under its old id, so the pasted layer needs a new one.
  expect(layers.filter(({ id }) => ItemsStore.getState().itemById.has(id))).toEqual([])
})

test('a compound clip stays out of its own composition, and the rest is pasted', () => {
  const told = vi.spyOn(notices, 'warning').mockImplementation(() => '')
  createCompoundClip('Inner', ['shot'])
  const { items } = ItemsStore.getState()
  copyClips(items.map((item) => item.id))
  const { compositionId } = items.find((item) => item.type === 'composition')!
  // Now the open timeline is the one that the copied compound clip plays; pasted here, it would
  // contain itself without end.
  CompositionNavigationStore.getState().enterComposition(compositionId)
  pasteClips(500)
  const pasted = ItemsStore.getState().items.filter((item) => item.from >= 500)
  expect(pasted.map((item) => item.label)).toEqual(['later'])
  // However many clips were copied, one warning tells what was left out.
  expect(told).toHaveBeenCalledOnce()
})

describe('in another project', () => {
  // Stands for a change of project: the document stores get new contents, and the clipboard stays
  // as it was. The tracks are named from top to bottom.
  const openProject = (id: string, ...trackIds: string[]) => {
    CurrentProjectStore.setState({ currentProject: { id } as Project })
    CompositionsStore.getState().setCompositions([])
    fillTimeline({ items: [], tracks: Object.fromEntries(trackIds.map((trackId) => [trackId, {}])) })
  }
  // The start tells copies from clips that were there before, which all begin ahead of frame 500.
  const pastedOf = (label: string) =>
    ItemsStore.getState().items.find((item) => item.label === label && item.from >= 500)!
  const orderOf = (label: string) =>
    ItemsStore.getState().tracks.find(({ id }) => id === pastedOf(label).trackId)!.order

  // Runs after the outer beforeEach and so replaces its timeline with an empty one.
  beforeEach(() => openProject('first', 'V3', 'V2', 'V1', 'A1', 'A2'))
  // Tests outside this block run without an open project.
  afterEach(() => CurrentProjectStore.setState({ currentProject: null }))

  // The present clips reach from 400 to 900, over the place of the paste, so the tracks they lie
  // on cannot take copies there. The third case puts one on the top track, which leaves no room
  // above it without new tracks.
  test.each([
    ['on empty tracks', []],
    ['over clips', [makeClip('below', 'W1', 400, 900), makeClip('song', 'A9', 400, 900)]],
    ['below a clip on the top track', [makeClip('above', 'W2', 400, 900)]],
  ])('tracks keep their order and clips their crossfade, %s', (_name, present) => {
    ItemsStore.getState()._addItems([
      makeClip('one', 'V1', 0, 100),
      makeClip('two', 'V1', 100, 200),
      makeClip('inset', 'V2', 0, 100),
      makeClip('title', 'V3', 0, 100),
      makeClip('voice', 'A1', 0, 100),
      makeClip('music', 'A2', 0, 100),
    ])
    TransitionsStore.getState().setTransitions([makeCrossfade('one', 'two')])
    // Deliberately out of order: the tracks must come from the layout of the first project and not
    // from the order of the ids.
    copyClips(['two', 'title', 'one', 'music', 'inset', 'voice'])
    openProject('second', 'W2', 'W1', 'A9')
    ItemsStore.getState()._addItems(present)
    pasteClips(500)
    const pictures = ['title', 'inset', 'one'].map(orderOf)
    // A smaller order lies higher, so title, inset and shot have to come out ascending.
    expect(pictures).toEqual(pictures.toSorted((a, b) => a - b))
    // An equal order would pass the sorted check too, so this makes sure that no two pictures
    // share a track.
    expect(new Set(pictures).size).toBe(3)
    expect(orderOf('voice')).toBeLessThan(orderOf('music'))
    // The lowest pasted picture must still lie above each picture that was there; with empty
    // tracks there is nothing to compare.
    for (const { trackId, type } of present) {
      const { order } = ItemsStore.getState().tracks.find(({ id }) => id === trackId)!
      if (type === 'video') expect(orderOf('one')).toBeLessThan(order)
    }
    // The crossfade has to name the new clips and their new track, not the ids that it was copied
    // with.
    expect(TransitionsStore.getState().transitions).toMatchObject([
      { leftClipId: pastedOf('one').id, rightClipId: pastedOf('two').id, trackId: pastedOf('one').trackId },
    ])
  })

  test('a clip that filled its picture fills a smaller one', () => {
    const transform = { x: 0, y: 0, width: 1920, height: 1080, rotation: 0, opacity: 1 }
    ItemsStore.getState()._addItems([makeClip('shot', 'V1', 0, 100, { transform })])
    copyClips(['shot'])
    openProject('second', 'V1')
    // Both sides shrink by the same factor, 1280 / 1920 = 720 / 1080 = 2 / 3, so the clip fills
    // the smaller picture without distortion.
    const metadata = { width: 1280, height: 720, fps: 30 }
    // Follows openProject, which sets a project with nothing but an id.
    CurrentProjectStore.setState({ currentProject: { id: 'second', metadata } as Project })
    pasteClips(500)
    expect(pastedOf('shot').transform).toMatchObject({ x: 0, width: 1280, height: 720 })
  })

  test('a compound clip brings all that it plays, beside another one of the same id', () => {
    // Follows the first layer of each composition down to one that is no compound clip: from Outer
    // through Inner to the shot.
    const labelsBehind = (compositionId: string | undefined): string[] => {
      const items = CompositionsStore.getState().getComposition(compositionId!)!.items.slice(0, 1)
      return items.flatMap((item) => (item.compositionId ? labelsBehind(item.compositionId) : [item.label]))
    }
    ItemsStore.getState()._addItem(makeClip('shot', 'V1', 0, 100))
    createCompoundClip('Inner', ['shot'])
    createCompoundClip('Outer', [ItemsStore.getState().items[0]!.id])
    const [outer] = ItemsStore.getState().items
    // Kept from the first project, to be put into the third one below with a changed label.
    const { compositions } = CompositionsStore.getState()
    copyClips([outer!.id])

    openProject('second', 'V1')
    pasteClips(500)
    pasteClips(700)
    // Inner and Outer, once each: the second paste uses what the first one brought and adds no
    // further pair.
    expect(CompositionsStore.getState().compositions).toHaveLength(2)
    expect(labelsBehind(pastedOf('Outer').compositionId)).toEqual(['shot'])

    openProject('copy of the second', 'V1')
    const renamed = (item: TimelineItem) => (item.label === 'shot' ? { ...item, label: 'other' } : item)
    // The ids are those of the copied compositions, but the layer differs, so equal ids do not
    // prove equal content.
    CompositionsStore.getState().setCompositions(
      compositions.map((composition) => ({ ...composition, items: composition.items.map(renamed) })),
    )
    pasteClips(500)
    // The paste plays what was copied, and the composition that was there before keeps its own
    // layer.
    expect(labelsBehind(pastedOf('Outer').compositionId)).toEqual(['shot'])
    expect(labelsBehind(outer!.compositionId)).toEqual(['other'])
    const itemIds = CompositionsStore.getState().compositions.flatMap(({ items }) =>
      items.map(({ id }) => id),
    )
    // Two versions now live side by side, so their layers need ids that differ across all
    // compositions.
    expect(new Set(itemIds).size).toBe(itemIds.length)
  })
})

test('a graphic of another project is refused in words', () => {
  const told = vi.spyOn(notices, 'error').mockImplementation(() => '')
  const scene = { projectId: 'elsewhere' }
  // The scene holds no more than the id of its project, which is enough for the refusal; the cast
  // passes over the rest of the type.
  ItemsStore.getState()._addItem({ ...makeClip('title', 'V1', 0, 40), type: 'graphic', scene } as never)
  copyClips(['title'])
  pasteClips(500)
  expect(told).toHaveBeenCalledWith('Open a project before pasting a graphic.')
  // The shot, the later clip and the title: the refused paste has added nothing.
  expect(spansOnTrack('V1')).toHaveLength(3)
})

// The keys name their shader inside the property path, so effect and key have to change together
// when a shader gets another id.
test('in another project clips and transitions bring the shaders that draw them, each once', () => {
  const shader = (id: string, kind: string) =>
    ({ id, kind, name: id, controls: [], inputs: [] }) as unknown as CustomShaderDefinition
  const shaders = [shader('mist', 'effect'), shader('wipe', 'transition'), shader('unused', 'effect')]
  const gpuEffectType = 'shader-mist'
  const effects = [
    { id: 'e', enabled: true, effect: { type: 'gpu-effect' as const, gpuEffectType, params: {} } },
  ]
  const key = { id: 'key', frame: 0, value: 1, easing: 'linear' } as const
  // Both projects have the same clips and cut; only the first gives the cut a shader.
  const fillProject = (presentation: string) =>
    fillTimeline({
      items: [makeClip('one', 'V1', 0, 100, { effects }), makeClip('two', 'V1', 100, 200)],
      keyframes: [
        { itemId: 'one', properties: [{ property: 'effect:shader-mist:e:amount', keyframes: [key] }] },
      ],
      transitions: [
        {
          id: 'cut',
          type: 'crossfade',
          leftClipId: 'one',
          rightClipId: 'two',
          trackId: 'V1',
          presentation,
          timing: 'linear',
          durationInFrames: 10,
          alignment: 0.5,
          ...(presentation === 'shader' && { shaderId: 'wipe' }),
        } as Transition,
      ],
    })
  fillProject('shader')
  ShadersStore.setState({ shaders })
  copyClips(['one'])
  copyTransition('cut')

  fillProject('fade')
  // The second project starts without shaders, so whatever is found later came with a paste.
  ShadersStore.setState({ shaders: [] })
  const names = () => ShadersStore.getState().shaders.map(({ name }) => name)
  const idOf = (name: string) => ShadersStore.getState().shaders.find((entry) => entry.name === name)?.id
  // Pasting twice adds the shader once, and the clips that were copied as well do not bring theirs
  // yet.
  expect([pasteTransition(['cut']), pasteTransition(['cut']), names()]).toEqual([true, true, ['wipe']])
  expect(TransitionsStore.getState().transitions[0]).toMatchObject({
    presentation: 'shader',
    shaderId: idOf('wipe'),
  })

  pasteClips(300)
  pasteClips(500)
  // The effect comes with the clips, again once for two pastes; the shader that nothing draws with
  // stays behind.
  expect(names()).toEqual(['wipe', 'mist'])
  const [id] = SelectionStore.getState().selectedItemIds
  // Found by name, since the id in this project need not be the copied one.
  const type = `shader-${idOf('mist')}`
  expect(ItemsStore.getState().itemById.get(id!)!.effects![0]!.effect.gpuEffectType).toBe(type)
  const [lane] = KeyframesStore.getState().getKeyframesForItem(id!)!.properties
  expect(lane!.property).toBe(`effect:${type}:e:amount`)
})
