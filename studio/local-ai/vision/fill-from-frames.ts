import type { Point, Size } from '@/base/geometry'
import { shiftBetween } from './camera-shift'

/** The crop of one frame. */
export interface FillFrame {
  /** RGBA. */
  pixels: Uint8ClampedArray
  /** 1 where the object is, 2 where nothing is known of what is behind it. */
  hole: Uint8Array
}

/**
 * What is behind the object comes from the nearest frame that shows it, wherever the camera has moved it. Answers the
 * share of the holes that is known now.
 */
export function fillFromOtherFrames(frames: readonly FillFrame[], size: Size): number {
  const places = cameraPath(frames, size)
  const reach = framesAway(frames.length)
  let covered = 0
  let filled = 0
  frames.forEach(({ pixels, hole }, index) => {
    const sources = reach
      .filter((away) => frames[index + away])
      .map((away) => ({
        frame: frames[index + away]!,
        x: Math.round(places[index + away]!.x - places[index]!.x),
        y: Math.round(places[index + away]!.y - places[index]!.y),
      }))
    for (let pixel = 0; pixel < hole.length; pixel++) {
      if (!hole[pixel]) continue
      covered++
      const column = pixel % size.width
      const row = (pixel - column) / size.width
      hole[pixel] = 2
      for (const { frame, x, y } of sources) {
        const [fromColumn, fromRow] = [column + x, row + y]
        const isInside = fromColumn >= 0 && fromColumn < size.width && fromRow >= 0 && fromRow < size.height
        const from = fromRow * size.width + fromColumn
        if (!isInside || frame.hole[from]) continue
        for (let channel = 0; channel < 3; channel++) {
          pixels[4 * pixel + channel] = frame.pixels[4 * from + channel]!
        }
        hole[pixel] = 1
        filled++
        break
      }
    }
  })
  return covered === 0 ? 0 : filled / covered
}

/** Where the same point of the scene lies in each frame. */
function cameraPath(frames: readonly FillFrame[], size: Size): Point[] {
  const places = [{ x: 0, y: 0 }]
  for (let index = 1; index < frames.length; index++) {
    const shift = shiftBetween(frames[index - 1]!, frames[index]!, size)
    const before = places[index - 1]!
    places.push({ x: before.x + shift.x, y: before.y + shift.y })
  }
  return places
}

/** The nearest first, before and after; ever fewer of those far away, which differ little. */
function framesAway(count: number): number[] {
  const steps: number[] = []
  for (let step = 1; step < count; step += Math.ceil(step / 8)) steps.push(-step, step)
  return steps
}
