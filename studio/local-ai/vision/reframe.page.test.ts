/*
 * Reframes one clip over a real film that is drawn for the test. The setup stores the film as a
 * medium with black bars and with colours that change at one frame, and the test lays a clip with
 * a ready-made face track over it. The bars and the cut must come from the film itself, since the
 * clip says nothing of them, while the subject's places are given.
 */
import { beforeAll, expect, it } from 'vitest'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { MotionTrack } from '@/document/records'
import { drawSpots, makeDrawnFilm } from '@/executor/tracking/drawn-film-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { reframeClip } from './reframe'

const FRAMES = 60
const CUT = 36
const SIZE = { width: 320, height: 180 }

beforeAll(async () => {
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 90, height: 160, fps: 30 }, 'film')
  MediaLibraryStore.getState().setCurrentProject('film')
  const film = await makeDrawnFilm({ ...SIZE, fps: 30, frames: FRAMES }, (context, frame) => {
    // Black covers all 180 rows first, then the spots and the tint fill rows 24 to 156, which
    // leaves bars of 24 rows above and below.
    context.fillStyle = '#000000'
    context.fillRect(0, 0, 320, 180)
    drawSpots(context, { x: 0, y: 24, width: 320, height: 132 }, frame < CUT ? 1 : 2, 30)
    context.fillStyle = frame < CUT ? 'rgb(200 60 0 / 50%)' : 'rgb(0 60 200 / 50%)'
    context.fillRect(0, 24, 320, 132)
  })
  mediaBlobUrls.acquire('media', film)
  const media = { id: 'media', mimeType: 'video/mp4', duration: 2, fps: 30, ...SIZE } as MediaMetadata
  MediaLibraryStore.getState().replaceMediaItems([media])
})

it('fits a wide film with bars to a tall canvas, and jumps with its cut', async () => {
  const samples = Array.from({ length: FRAMES }, (_, frame) => ({ frame, x: frame < CUT ? 80 : 240, y: 90 }))
  const motionTracks: MotionTrack[] = [{ id: 'face', label: 'Face', kind: 'face', samples }]
  const clip = makeClip('clip', 'V1', 0, FRAMES, { sourceWidth: 320, sourceHeight: 180, motionTracks })
  fillTimeline({ items: [clip] })
  const canvas = { width: 90, height: 160, fps: 30 }
  const { box, picture, position } = await reframeClip({
    clip,
    canvas,
    subject: { kind: 'track', trackId: 'face' },
  })
  // A precision of -0.6 allows 10^0.6 / 2, just under 2 pixels, either way.
  expect(picture).toEqual({
    x: 0,
    y: expect.closeTo(24, -0.6),
    width: 320,
    height: expect.closeTo(132, -0.6),
  })
  const scale = 160 / picture!.height
  expect(box.width).toBeCloseTo(320 * scale)
  expect(position.map(({ frame, easing }) => [frame, easing])).toEqual([
    [0, undefined],
    [CUT - 1, 'hold'],
    [CUT, undefined],
    [FRAMES - 1, undefined],
  ])
  // The face at 80 is 80 pixels left of the middle at 160, so the box moves right by 80 × 1.21,
  // about 97; at 240 it is the reverse.
  expect(position[0]!.x).toBeCloseTo(80 * scale, 0)
  expect(position[2]!.x).toBeCloseTo(-80 * scale, 0)
})
