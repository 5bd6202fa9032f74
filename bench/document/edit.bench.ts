/*
 * Measures moving a clip, undoing and redoing in a film of 5,000 clips, and how much heap the
 * history of 200 moves holds. The memory part runs while the module loads, because its result goes
 * into a benchmark title. Those moves also leave the steps that undo and redo need, and the
 * benchmarks go on from the same document and turn counter.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { bench } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, Keyframe } from '@/document/records'
import { moveItem } from '@/editing/clips/move'

const PAIRS = 2500
const KEYS_A_CLIP = 8
const STEPS = 200
const CLIP_FRAMES = 100

/** 5,000 clips on twenty tracks, picture and sound linked, with 20,000 keys and 250 crossfades. */
function fillFilm(): void {
  const pairs = Array.from({ length: PAIRS }, (_, at) => {
    const lane = at % 10
    // Clips of 100 frames start every 120 frames on each of ten lanes, which leaves the gap of 20
    // that moveOne uses.
    const from = Math.floor(at / 10) * (CLIP_FRAMES + 20)
    const fields = { linkedGroupId: `pair${at}`, originId: `shot${at}`, sourceStart: 500, sourceEnd: 600 }
    return [
      makeClip(`v${at}`, `V${lane}`, from, from + CLIP_FRAMES, fields),
      makeClip(`a${at}`, `A${lane}`, from, from + CLIP_FRAMES, fields),
    ]
  })
  const keyframes = pairs.map(([video]): ItemKeyframes => {
    const keys = Array.from({ length: KEYS_A_CLIP }, (_, at): Keyframe => {
      return { id: `${video?.id}-${at}`, frame: at * 10, value: at, easing: 'linear' }
    })
    return { itemId: video!.id, properties: [{ property: 'rotation', keyframes: keys }] }
  })
  // Ten further on is the next clip of the same lane: v0 and v10 are both on V0.
  const cuts = Array.from({ length: 250 }, (_, at) => makeCrossfade(`v${at}`, `v${at + 10}`))
  fillTimeline({ items: pairs.flat(), keyframes, transitions: cuts })
}

let turn = 0

/** Another clip each time, to and fro in the gap behind it. */
function moveOne(): void {
  const item = ItemsStore.getState().itemById.get(`v${1000 + (turn % 1000)}`)!
  // Turns 0 to 999 push v1000 to v1999 ten frames on, turns 1000 to 1999 bring them back, so no
  // clip drifts into its neighbour.
  moveItem(item.id, item.from + (turn % 2000 < 1000 ? 10 : -10))
  turn++
}

function heapAfterCleaning(): number {
  // The flag set at run time shows only in contexts made afterwards, hence gc is fetched from a
  // new one.
  setFlagsFromString('--expose_gc')
  runInNewContext('gc')()
  return process.memoryUsage().heapUsed
}

fillFilm()
const before = heapAfterCleaning()
for (let step = 0; step < STEPS; step++) moveOne()
const megabytes = ((heapAfterCleaning() - before) / 2 ** 20).toFixed(1)

bench('move one of 5,000 clips with its sound: aim 2 ms', moveOne)

bench('undo and redo: aim 1 ms each', () => {
  stepEditorHistory('undo')
  stepEditorHistory('redo')
})

bench(`${STEPS} steps held ${megabytes} MB: aim 30 MB`, () => {}, { iterations: 1, time: 0 })
