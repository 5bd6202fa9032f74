/*
 * Pins down how runProjectMigrations lifts stored projects to schema version 63. Each test builds
 * a small project at a chosen version, runs it and compares start frames, transitions, effects,
 * tracks or the error raised. The starting version decides which steps take part, so the number
 * given to projectOf matters as much as the timeline.
 */
import { describe, expect, it, vi } from 'vitest'
import { makeClip } from '../core/timeline-fixture'
import type { Project, StoredTimeline, TimelineItem, Transition } from '../records'
import { runProjectMigrations } from './migrations'

function projectOf(schemaVersion: number | undefined, timeline: Partial<StoredTimeline>): Project {
  const metadata = { width: 1080, height: 1920, fps: 30 }
  return {
    id: 'p',
    schemaVersion,
    metadata,
    timeline: { tracks: [], items: [], ...timeline },
  } as Project
}

function transition(durationInFrames: number): Transition {
  return { id: 't', leftClipId: 'left', rightClipId: 'right', trackId: 'V1', durationInFrames } as Transition
}

const spans = (project: Project) => project.timeline?.items.map((item) => [item.id, item.from])

// 63 is the current version and 70 a newer one. Neither runs a step, and toBe asks for the very
// same object, not an equal copy.
it.each([63, 70])('leaves a record of version %i as it is', (version) => {
  const record = projectOf(version, {})
  const result = runProjectMigrations(record)
  expect(result).toEqual({ project: record, appliedMigrations: [], fromVersion: version })
  expect(result.project).toBe(record)
})

// Only a number of at least 1 counts as a version. The second run finds 63 in the lifted record
// and has nothing left to apply.
it.each([undefined, 0, 'ten', null])('reads the version %s as 1 and lifts once', (version) => {
  const first = runProjectMigrations(projectOf(version as number, {}))
  expect([first.fromVersion, first.project.schemaVersion]).toEqual([1, 63])
  expect(first.appliedMigrations.length).toBeGreaterThan(0)
  expect(runProjectMigrations(first.project).appliedMigrations).toEqual([])
})

describe('transitions', () => {
  const clips = [
    makeClip('left', 'V1', 0, 30),
    makeClip('right', 'V1', 30, 40),
    makeClip('next', 'V1', 40, 60),
    makeClip('sound', 'A1', 30, 40, { linkedGroupId: 'pair' }),
  ]

  // From version 1 the step to overlaps and the step back to cuts both run, and the start frames
  // must survive the pair. The transition of 20 frames ends up at 9, one less than the 10 frames
  // of the right clip.
  it('end where they began when a first version passes through the overlapping form', () => {
    const { project } = runProjectMigrations(projectOf(1, { items: clips, transitions: [transition(20)] }))
    expect(spans(project)).toEqual(spans(projectOf(1, { items: clips })))
    expect(project.timeline?.transitions?.[0]?.durationInFrames).toBe(9)
  })

  // Version 40 skips the step to overlaps, so these clips are stored overlapped: right begins at
  // 20, left ends at 30. Right and its linked sound move by those 10 frames, and what follows on
  // either track moves too, next from 50 to 60 and later from 60 to 70.
  it('over overlapped clips move picture, sound and what follows to the cut', () => {
    const items = [
      makeClip('left', 'V1', 0, 30),
      makeClip('right', 'V1', 20, 50, { linkedGroupId: 'pair' }),
      makeClip('next', 'V1', 50, 60),
      makeClip('sound', 'A1', 20, 50, { linkedGroupId: 'pair' }),
      makeClip('later', 'A1', 60, 70),
    ]
    const { project } = runProjectMigrations(projectOf(40, { items, transitions: [transition(10)] }))
    expect(spans(project)).toEqual([
      ['left', 0],
      ['right', 30],
      ['next', 60],
      ['sound', 30],
      ['later', 70],
    ])
  })

  // Frame 29 is shared, yet right is not moved. The transition whose right clip is gone stays in
  // the list as well, hence the length of 2.
  it('stay where clips overlap by a single frame, and keep the missing ones', () => {
    const items = [makeClip('left', 'V1', 0, 30), makeClip('right', 'V1', 29, 50)]
    const lost = { ...transition(8), id: 'lost', rightClipId: 'gone' }
    const { project } = runProjectMigrations(projectOf(40, { items, transitions: [transition(8), lost] }))
    expect(spans(project)).toEqual([
      ['left', 0],
      ['right', 29],
    ])
    expect(project.timeline?.transitions).toHaveLength(2)
  })
})

// A colour that is missing or no string takes its default, and a missing mix becomes 1. Params
// that already name a preset pass through untouched.
it.each([
  [{ mix: 0.5 }, { preset: 'custom', customStops: '#241634, #c2456b, #ffd9a0', mix: 0.5 }],
  [
    { shadowColor: '#000000', midColor: 3 },
    { preset: 'custom', customStops: '#000000, #c2456b, #ffd9a0', mix: 1 },
  ],
  [{ preset: 'sunset' }, { preset: 'sunset' }],
])('turns the colours of a gradient map %j into %j', (params, expected) => {
  const effects = [{ id: 'e', effect: { type: 'gpu-effect', gpuEffectType: 'gpu-gradient-map', params } }]
  const item = { ...makeClip('a', 'V1', 0, 10), effects } as TimelineItem
  const { project } = runProjectMigrations(projectOf(50, { items: [item] }))
  expect(project.timeline?.items[0]?.effects?.[0]?.effect.params).toEqual(expected)
})

// Both clips last 100 frames. With the second at 50 their captions would overlap and need two
// tracks; at 100 the first has just ended, so one track serves both. The new tracks count down
// from order 3 of the video track.
it.each([
  [50, 2],
  [100, 1],
])('gives captions of clips at 0 and %i frames %i caption tracks', (second, trackCount) => {
  const cues = [{ id: 'c', startSeconds: 0, endSeconds: 1, text: 'Hello' }]
  const transcriptCaptions = { type: 'transcript', cues, updatedAt: 5, enabled: false }
  const items = [0, second].map((from) => {
    const clip = makeClip(`clip-${from}`, 'V1', from, from + 100, { sourceStart: 0, sourceEnd: 100 })
    return Object.assign(clip, { transcriptCaptions })
  })
  const tracks = [{ id: 'V1', order: 3 }] as StoredTimeline['tracks']
  const { timeline } = runProjectMigrations(projectOf(60, { items, tracks })).project
  const captions = timeline?.items.filter((item) => item.type === 'subtitle') ?? []
  expect(timeline?.tracks.slice(1).map(({ id, order }) => [id, order])).toEqual(
    [
      ['track-captions-1', 2],
      ['track-captions-2', 1],
    ].slice(0, trackCount),
  )
  expect(captions[0]).toMatchObject({
    id: 'captions-clip-0',
    hidden: true,
    source: { type: 'transcript', clipId: 'clip-0', mediaId: 'media' },
    cues: [{ text: 'Hello', startSeconds: 0, endSeconds: 1 }],
  })
  expect(timeline?.items.some((item) => 'transcriptCaptions' in item)).toBe(false)
})

// Effects throw as soon as they are read, which the step to 62 does first. Console output is muted
// because the runner logs the failure before it throws.
it('names the versions of a step that fails', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const item = Object.defineProperty({ ...makeClip('a', 'V1', 0, 10) }, 'effects', {
    get() {
      throw new Error('unreadable')
    },
  })
  expect(() => runProjectMigrations(projectOf(3, { items: [item] }))).toThrow(
    'Failed to migrate project from v3 to v62: Error: unreadable',
  )
})
