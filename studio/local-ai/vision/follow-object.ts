/*
 * Makes a matte of one picked object for every frame of a clip. pickObject finds the mask on the
 * picked frame and turns it into a memory and a pointer; followObject then walks forward to the
 * end and backward to the start, giving the model those two along with what it learned on the
 * frames just passed. Frames therefore reach ResultChunks out of order, each with its own index.
 * The manifest is answered last, once both walks are done.
 */
import type { Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import type { VisionWork } from '@/document/records'
import { matteFrameIndex } from '@/storage/workspace/vision-format'
import { type ClipFrames, frameTimes, openClipFrames, readBackwards } from './clip-frames'
import { logitsToMatte, paintStrokes } from './mask-grid'
import { type FrameMemory, RECENT_MEMORIES } from './memory-bank'
import { ResultChunks, resultManifest } from './result-chunks'
import type { SegmentationModel } from './segmentation-model'
import { frameReport, sendChunk, type VisionTask } from './work-messages'

export type ObjectWork = Extract<VisionWork, { op: 'sam' }>

/** Of the longer side. */
const MATTE_SIDE = 512

/** The picked object in every frame of the clip: on to the end, then back to the start. */
export async function followObject(
  model: SegmentationModel,
  file: Blob,
  work: ObjectWork,
  task: VisionTask,
): Promise<void> {
  const clip = await openClipFrames(file)
  try {
    const manifest = resultManifest(work, clip.size, matteSize(clip.size))
    const { width, height, frames } = manifest
    const { size, gridSize } = model.constants
    const square = { width: size, height: size }
    const picked = matteFrameIndex(manifest, work.at)
    const chunks = new ResultChunks(frames, width * height, sendChunk(task))
    const report = frameReport(task, frames)
    const add = async (frame: number, logits: Float32Array) => {
      await chunks.add(frame, logitsToMatte(logits, gridSize, width, height))
      report()
    }

    const object = await pickObject(model, clip, work)
    await add(picked, object.logits)
    const follow = async (pictures: AsyncIterable<Uint8ClampedArray>, step: 1 | -1) => {
      // Each walk begins with nothing but the picked frame, so the way back is not misled by what
      // the object looked like at the end of the clip.
      const recent: FrameMemory[] = []
      const pointers = [object.pointer]
      let frame = picked
      for await (const picture of pictures) {
        frame += step
        const encoded = await model.encode(picture)
        const { logits, pointer } = await model.follow(encoded, { prompt: object.memory, recent, pointers })
        // Remembered after following, as the memory is made from the mask just found; it serves
        // from the next frame on.
        recent.push(await model.remember(encoded, logits))
        if (recent.length > RECENT_MEMORIES) recent.shift()
        // The picked one stays first, then the newest.
        pointers.splice(1, 0, pointer)
        // Drops the oldest pointers from the end: after three frames the list is picked, 3, 2, 1,
        // and with room for three the 1 goes.
        pointers.length = Math.min(pointers.length, model.constants.slotPositions.length)
        await add(frame, logits)
      }
    }
    await follow(clip.read(frameTimes(work, picked + 1, frames), square), 1)
    await follow(readBackwards(clip, work, picked - 1, square), -1)
    task.answer({ type: 'result', manifest })
  } finally {
    clip.dispose()
  }
}

/** On the frame where the person, or the agent, pointed at it. */
async function pickObject(
  model: SegmentationModel,
  clip: ClipFrames,
  { at, box, point, candidate = 0, strokes = [] }: ObjectWork,
) {
  const { size, gridSize } = model.constants
  const encoded = await encodeFrameAt(model, clip, at, size)
  // A box wins over a point and gives a single mask, where a point gives a list to choose from.
  // Without a box the point has to be there.
  const masks = box ? [await model.box(encoded, box)] : await model.candidates(encoded, point!)
  // A candidate beyond the list, as with any but 0 for a box, falls back to the first mask.
  const mask = masks[candidate] ?? firstOf(masks)
  const logits = paintStrokes(mask.logits, gridSize, clip.size.width / clip.size.height, strokes)
  // The memory is made from the mask with the strokes painted in, so corrections carry over to the
  // other frames; the pointer stays the one the model gave.
  return { logits, pointer: mask.pointer, memory: await model.remember(encoded, logits) }
}

/** Also for picking on a frame before there is a job. */
export async function encodeFrameAt(
  model: SegmentationModel,
  clip: ClipFrames,
  seconds: number,
  size = model.constants.size,
) {
  const picture = await clip.read([seconds], { width: size, height: size }).next()
  // Takes for granted that the clip has a picture at this time.
  return model.encode(picture.value!)
}

export function openPickedClip(file: Blob): Promise<ClipFrames> {
  return openClipFrames(file)
}

/** A matte is drawn larger than it is stored: its edge is soft anyway. */
function matteSize({ width, height }: Size): Size {
  // Scales down but not up: 1920x1080 becomes 512x288, while a clip of 320x240 keeps its size.
  const scale = Math.min(1, MATTE_SIDE / Math.max(width, height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}
