/*
 * Builds small timelines for tests from as few fields as possible. The defaults agree with one
 * another: 320 by 180 pixels, 30 frames a second, 60 frames long and items on track V1. Fields
 * that a caller passes are spread last and so replace the defaults. Items go into a composition,
 * which sorts them into tracks by their trackId; a nested composition and the clip that shows it
 * are tied by the id alone.
 */
import { makeTrack } from '@/document/core/timeline-fixture'
import type { Composition, ItemKeyframes, TimelineItem, Transition } from '@/document/records'
import type { ExportComposition } from '@/media/records'

export const FRAME = { width: 320, height: 180 }

/** A rectangle over the whole frame for 60 frames; for tests alone, as all here. */
export function makeSolid(id: string, fillColor: string, fields: Record<string, unknown> = {}): TimelineItem {
  // The transform is taken out and merged by itself, so that a test which sets only its opacity
  // keeps the position and the size of the frame.
  const { transform, ...rest } = fields
  return {
    id,
    type: 'shape',
    shapeType: 'rectangle',
    trackId: 'V1',
    from: 0,
    durationInFrames: 60,
    label: id,
    fillColor,
    strokeWidth: 0,
    transform: { x: 0, y: 0, ...FRAME, rotation: 0, opacity: 1, ...(transform as object) },
    ...rest,
  } as TimelineItem
}

export function makeTransition(
  leftClipId: string,
  rightClipId: string,
  fields: Partial<Transition> = {},
): Transition {
  return {
    id: `${leftClipId}-${rightClipId}`,
    leftClipId,
    rightClipId,
    trackId: 'V1',
    durationInFrames: 20,
    alignment: 0.5,
    type: 'crossfade',
    presentation: 'fade',
    timing: 'linear',
    ...fields,
  }
}

/** The lowest track is named first. */
export function makeComposition(
  items: readonly TimelineItem[],
  fields: Partial<ExportComposition> = {},
): ExportComposition {
  // A set keeps the order of first mention, and the second argument of makeTrack counts down from
  // there: items on V1 and then V2 give 2 and 1. Without items there are no tracks.
  const trackIds = [...new Set(items.map((item) => item.trackId))]
  return {
    ...FRAME,
    fps: 30,
    durationInFrames: 60,
    backgroundColor: 'transparent',
    tracks: trackIds.map((id, at) =>
      makeTrack(id, trackIds.length - at, {
        kind: 'video',
        items: items.filter((item) => item.trackId === id),
      }),
    ),
    transitions: [],
    keyframes: [],
    compositionById: new Map(),
    ...fields,
  }
}

export function makeNested(
  id: string,
  items: TimelineItem[],
  fields: Partial<Composition> = {},
): Composition {
  const { tracks } = makeComposition(items)
  // The items are listed beside the tracks here, not inside them; their trackId still tells where
  // each belongs.
  const bare = tracks.map((track) => ({ ...track, items: [] }))
  return {
    id,
    name: id,
    editorKind: 'sequence',
    ...FRAME,
    fps: 30,
    durationInFrames: 60,
    items,
    tracks: bare,
    ...fields,
  }
}

export function makeCompoundClip(
  id: string,
  compositionId: string,
  fields: Record<string, unknown> = {},
): TimelineItem {
  // The type passed here replaces that of the shape, while the place, length and transform of the
  // solid stay.
  return makeSolid(id, '', { type: 'composition', compositionId, sourceStart: 0, ...fields })
}

/** Linear keys by property: `{ x: [[0, 0], [10, 50]] }`. */
export function makeKeys(
  itemId: string,
  lanes: Record<string, [frame: number, value: number][]>,
): ItemKeyframes {
  // A key has its frame as id, so keys of several properties at one frame share an id.
  const properties = Object.entries(lanes).map(([property, keys]) => ({
    property,
    keyframes: keys.map(([frame, value]) => ({ id: `${frame}`, frame, value, easing: 'linear' as const })),
  }))
  return { itemId, properties }
}

export function greenPanorama(): Blob {
  // Each pixel has three mantissas and a shared exponent; 128 stands for a factor of one, which
  // gives about 0.25, 1 and 0.25. The rows are stored without run lengths, 64 by 32 pixels at 4
  // bytes, as the header says.
  const pixels = new Uint8Array(64 * 32 * 4).map((_, at) => [64, 255, 64, 128][at % 4]!)
  return new Blob(['#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 32 +X 64\n', pixels])
}
