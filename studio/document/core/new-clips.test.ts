/*
 * Checks the timing, size and bonds of new clips against numbers that can be worked out by hand.
 * The medium lasts 10 seconds at 25 frames per second, which is 250 frames of its own and 300 in a
 * project at 30. The model is 2 wide, 4 high and 1 deep, with two animations of different length.
 */
import { describe, expect, it } from 'vitest'
import { clipSourceRange, createMediaClipItems, createModelItem, modelClipDuration } from './new-clips'

const media = { duration: 10, fps: 25, width: 1000, height: 1000 }
const bounds = { min: [-1, 0, -0.5], max: [1, 4, 0.5] } as const
const robot = {
  bounds,
  animations: [
    { name: 'walk', seconds: 2 },
    { name: 'wave', seconds: 1.5 },
  ],
}

// Expected are source start, source end, source duration and timeline length. A wanted 60 frames
// take 60 × 25 / 30 = 50 of the medium, and a stretch of 50 lasts 50 × 30 / 25 = 60. The sound's
// rate of 0 gives way to the project's 30.
it.each([
  ['a whole video', { mediaType: 'video' }, [0, 250, 250, 300]],
  ['a wanted length', { mediaType: 'video', durationInFrames: 60 }, [0, 50, 250, 60]],
  ['a stretch of it', { mediaType: 'video', sourceStart: 50, sourceEnd: 100 }, [50, 100, 250, 60]],
  ['a still', { mediaType: 'image' }, [0, 90, 90, 90]],
  ['a sound without a rate', { mediaType: 'audio', media: { duration: 2, fps: 0 } }, [0, 60, 60, 60]],
] as const)('takes the timing of %s', (_, request, expected) => {
  const range = clipSourceRange({ media, projectFps: 30, ...request })
  expect([range.sourceStart, range.sourceEnd, range.sourceDuration, range.durationInFrames]).toEqual(expected)
})

describe('createMediaClipItems', () => {
  const request = {
    media,
    mediaId: 'media',
    label: 'Clip',
    projectFps: 30,
    blobUrl: 'blob:1',
    canvasWidth: 1920,
    canvasHeight: 1080,
    placements: { primary: { trackId: 'V1', from: 5 }, linkedAudio: { trackId: 'A1', from: 5 } },
  }

  it('makes a picture and its sound, bound to each other', () => {
    const [video, sound] = createMediaClipItems({ ...request, mediaType: 'video', linkVideoAudio: true })
    // The square picture is limited by the canvas height: 1000 × 1.08 = 1080.
    expect(video).toMatchObject({
      type: 'video',
      trackId: 'V1',
      durationInFrames: 300,
      transform: { width: 1080, height: 1080 },
    })
    expect(sound).toMatchObject({
      type: 'audio',
      trackId: 'A1',
      durationInFrames: 300,
      originId: video?.originId,
      linkedGroupId: video?.linkedGroupId,
    })
    expect(sound).not.toHaveProperty('transform')
  })

  it('links nothing that nobody asked to link', () => {
    // A placement for the sound is not enough without the wish to link.
    const clips = createMediaClipItems({ ...request, mediaType: 'video' })
    expect(clips).toHaveLength(1)
    expect(clips[0]).not.toHaveProperty('linkedGroupId')
    expect(createMediaClipItems({ ...request, mediaType: 'image', linkVideoAudio: true })).toHaveLength(1)
  })

  it('knows animations and models', () => {
    const make = (mediaType: 'lottie' | 'model', model?: typeof robot) =>
      createMediaClipItems({ ...request, mediaType, media: { ...media, model } })[0]
    expect(make('lottie')).toMatchObject({ type: 'lottie', frameRate: 25, totalFrames: 250, loop: true })
    // The range comes from the medium, 10 × 25 = 250 frames, not from the length on the timeline.
    expect(make('model', robot)).toMatchObject({
      type: 'model',
      src: 'blob:1',
      sourceEnd: 250,
      sourceFps: 25,
    })
    expect(make('model', { ...robot, animations: [] })).not.toHaveProperty('sourceEnd')
  })
})

it('places a model by its pivot and plays the animation asked for', () => {
  const base = { id: 'm', trackId: 'V1', from: 0, durationInFrames: 60, label: 'Robot' }
  const asset = { mediaId: 'media', metadata: robot }
  const canvas = { height: 1080, fps: 30 }
  const options = { pivot: 'bounds-bottom', clip: 'wave', speed: 2, position: [1, 2, 0] } as const
  const item = createModelItem(base, asset, options, canvas)
  // At double speed 60 frames play 120 of the source. The height becomes 540, so one unit is 135
  // pixels, and the bottom pivot puts the anchor at the full height.
  expect(item).toMatchObject({
    model: { pivot: 'bounds-bottom', clip: 'wave' },
    sourceEnd: 120,
    speed: 2,
    transform: { x: 1, y: 2, width: 270, height: 540, depth: 135, anchorX: 135, anchorY: 540 },
  })
  // A depth of 0 is left out of the record.
  expect(item.transform).not.toHaveProperty('z')
  expect(createModelItem(base, asset, { clip: 'gone' }, canvas)).not.toHaveProperty('sourceEnd')
  // No clip is named, so the first animation counts: 2 seconds at half speed are 4, or 120 frames.
  expect(modelClipDuration(asset, { speed: 0.5 }, 30)).toBe(120)
})
