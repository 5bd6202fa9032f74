/*
 * Checks the label, line and data that describePointedTarget gives for each kind of target,
 * against one small timeline at 30 frames per second. Besides targets that are found, the cases
 * cover missing clips, an empty text range and a phrase outside the clip.
 */
import { expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { CaptionItem, TextItem } from '@/document/records'
import { describePointedTarget, type PointedTargetInput } from './pointed-targets'

/**
 * At 30 fps the word from 1.5 to 2 s falls on frames 45–60, and the cue on 30–60.
 */
const cue = {
  id: 'cue',
  startSeconds: 1,
  endSeconds: 2,
  text: 'Hello world',
  words: [{ id: 'w', text: 'world', startSeconds: 1.5, endSeconds: 2 }],
}
const clip = makeClip('clip', 'V1', 0, 90, { sourceStart: 0, sourceEnd: 90 })
const caption = {
  ...makeClip('caption', 'V2', 0, 90),
  type: 'subtitle',
  source: { type: 'transcript', clipId: 'clip' },
  cues: [cue],
  transcript: { cues: [cue] },
} as CaptionItem
/**
 * Ends at frame 60, so the span 70–80 below lists only the clip and the caption.
 */
const title = { ...makeClip('title', 'V3', 0, 60), type: 'text', text: 'Summer sale' } as TextItem
const context = { items: [clip, caption, title], canvas: { width: 1920, height: 1080 }, fps: 30 }

/**
 * The centre is 50.2 − 960 = −909.8 and 25.3 − 540 = −514.7, rounded to −910,−515.
 */
const region = { kind: 'region', frame: 30, x: 0, y: 0, width: 100.4, height: 50.6 } as const
const phrase = { kind: 'phrase', clipId: 'clip', text: 'Hello world' } as const

it.each<[PointedTargetInput, label: string, line: string, data: object]>([
  [
    { kind: 'clips', itemIds: ['clip', 'gone'] },
    'clip',
    ' (1 gone since)',
    { goneCount: 1, itemIds: ['clip'] },
  ],
  [{ kind: 'clips', itemIds: ['x', 'y'] }, '2 clips', 'gone', { gone: true }],
  [
    { kind: 'caption', itemId: 'caption', cueId: 'cue', wordId: 'w' },
    'Caption word world',
    ', word w "world" f45–60',
    { line: 1, startFrame: 45, endFrame: 60 },
  ],
  [{ kind: 'text', itemId: 'title', start: 7, end: 11 }, 'sale', 'characters 7–11 "sale"', { text: 'sale' }],
  [{ kind: 'text', itemId: 'title', start: 7, end: 7 }, 'Title text', 'gone', { gone: true }],
  [
    region,
    'Region 100×51 at 00:01:00',
    'centred at -910,-515',
    { layersAtFrame: ['clip', 'caption', 'title'] },
  ],
  [{ ...phrase, startSeconds: 1, endSeconds: 2 }, 'Hello world', 'f30–60; caption caption cues cue', {}],
  [{ ...phrase, startSeconds: 9, endSeconds: 10 }, 'Hello world', 'trimmed off', { trimmedOff: true }],
  [
    { kind: 'span', startFrame: 70, endFrame: 80 },
    '00:02:10–00:02:20',
    'f70–80',
    { itemIds: ['clip', 'caption'] },
  ],
])('describes %j', (target, label, line, data) => {
  const described = describePointedTarget(target, context)
  // Compares only the properties named in a row; others in data may differ unnoticed.
  expect(described).toMatchObject({ label, data: { kind: target.kind, ...data } })
  expect(described.line).toContain(line)
})
