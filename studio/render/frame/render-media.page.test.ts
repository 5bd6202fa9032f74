import { afterEach, expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import type { ExportComposition } from '@/media/records'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { FRAME, makeComposition, makeCompoundClip, makeNested, makeSolid } from './frame-fixture'
import { createCompositionRenderer, type RenderOrchestrator } from './orchestrator'

const film = await makeTestVideo({ width: 64, height: 36, fps: 30, frames: 60, format: 'mp4' })
const src = URL.createObjectURL(film)
ObjectUrlRegistry.register(src, film)

function makeFilmClip(sourceStart: number): TimelineItem {
  return makeSolid('film', '', { type: 'video', src, sourceStart, sourceDuration: 60, sourceFps: 30 })
}

let renderer: RenderOrchestrator

afterEach(() => renderer.dispose())

async function framesShown(
  composition: ExportComposition,
  frames: readonly number[],
): Promise<(number | null)[]> {
  const canvas = new OffscreenCanvas(FRAME.width, FRAME.height)
  renderer = await createCompositionRenderer(composition, canvas, canvas.getContext('2d')!)
  await renderer.preload()
  const shown: (number | null)[] = []
  for (const frame of frames) {
    await renderer.renderFrame(frame)
    shown.push(readFrameNumber(canvas))
  }
  return shown
}

it.each(['linear', 'srgb'] as const)(
  'shows the frames of a film in any order, in %s',
  async (colorBlending) => {
    const composition = makeComposition([makeFilmClip(12)], { colorBlending })
    expect(await framesShown(composition, [0, 1, 2, 20, 7])).toEqual([12, 13, 14, 32, 19])
  },
)

it('plays a film within a nested composition of another rate', async () => {
  const inner = makeNested('inner', [makeFilmClip(0)], { fps: 15 })
  const composition = makeComposition([makeCompoundClip('card', 'inner')], {
    compositionById: new Map([['inner', inner]]),
  })
  expect(await framesShown(composition, [0, 14, 30])).toEqual([0, 14, 30])
})
