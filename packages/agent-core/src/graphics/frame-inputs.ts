import { z } from 'zod'
import '../no-generated-code'

/** Words, and beats of each kind. */
export const MAX_INPUT_TIMES = 20_000

const frameSide = z.int().min(1).max(4096)

/** One sRGB picture, 8 bits a channel, in the order red, green, blue, alpha. */
export const graphicBackgroundFrameSchema = z
  .strictObject({ width: frameSide, height: frameSide, data: z.instanceof(ArrayBuffer) })
  .refine(
    ({ width, height, data }) => data.byteLength === width * height * 4,
    'A composition background must contain exactly one sRGB RGBA frame.',
  )

export type GraphicBackgroundFrame = z.infer<typeof graphicBackgroundFrameSchema>

const inputTimes = z.array(z.number()).max(MAX_INPUT_TIMES)

/** What a scene reads from the timeline: lengths in scene pixels, times in scene seconds. */
export const graphicFrameInputsSchema = z.strictObject({
  /** A clip drawn alone; its alpha is the subject. */
  matte: graphicBackgroundFrameSchema.optional(),
  /** The box of a followed layer, placed by its centre. */
  track: z
    .strictObject({
      x: z.number(),
      y: z.number(),
      width: z.number(),
      height: z.number(),
      rotation: z.number(),
      opacity: z.number().min(0).max(1),
    })
    .optional(),
  words: z
    .array(
      z.strictObject({
        id: z.string().max(160),
        text: z.string().max(2000),
        start: z.number(),
        end: z.number(),
      }),
    )
    .max(MAX_INPUT_TIMES)
    .optional(),
  beats: z
    .strictObject({ bpm: z.number().positive().max(1000), beats: inputTimes, downbeats: inputTimes })
    .optional(),
})

export type GraphicFrameInputs = z.infer<typeof graphicFrameInputsSchema>

/** Words and beats come in lists of thousands that stay the same from frame to frame. */
const checkedLists = new WeakSet<object>()

/** Throws on inputs that no scene takes. A list that passed once is not read again. */
export function checkGraphicFrameInputs(inputs: GraphicFrameInputs): void {
  const { words, beats, ...others } = inputs
  graphicFrameInputsSchema.parse({
    ...others,
    ...(words && !checkedLists.has(words) && { words }),
    ...(beats && !checkedLists.has(beats) && { beats }),
  })
  if (words) checkedLists.add(words)
  if (beats) checkedLists.add(beats)
}
