/*
 * Builds the zod schema that decides which project settings are acceptable: name, frame size and
 * frame rate are required, the rest may be absent. The type of the form values is inferred from
 * the schema, so a changed rule changes the type with it. Messages are fixed when the schema is
 * built, so another language needs a new schema.
 */
import '@quobrix/agent-core/no-generated-code'
import { z } from 'zod'
import type { TextIn, translate } from '@/base/translate'
import { isSupportedProjectFps, MOTION_BLUR_LIMITS } from '@/document/values/canvas-rules'

/**
 * Six hex digits in either case, with two more allowed: '#00000080' passes, the short form '#000'
 * doesn't.
 */
const HEX_COLOR = /^#[0-9a-f]{6}([0-9a-f]{2})?$/i

export type NewProjectValues = z.infer<ReturnType<typeof newProjectSchema>>

/** Its messages are in the language of the given function. */
export function newProjectSchema(say: typeof translate) {
  const message = (rule: TextIn<'projects.validation'>) => say(`projects.validation.${rule}`)
  const { shutterAngle, shutterPhase, samplesPerFrame, adaptiveSampleLimit } = MOTION_BLUR_LIMITS
  // Both ends of the pair are allowed values.
  const within = ([low, high]: readonly [number, number]) => z.number().min(low).max(high)
  // Keys that aren't listed here are dropped from the parsed data, so a new setting has to be
  // added here to get through the form.
  return z.object({
    name: z
      .string()
      .min(1, message('nameRequired'))
      .max(100, message('nameTooLong'))
      .refine((name) => name.trim().length > 0, message('nameWhitespace')),
    description: z.string().max(500, message('descriptionTooLong')).optional(),
    width: z.int(message('widthInteger')).min(320, message('widthMin')).max(7680, message('widthMax')),
    height: z.int(message('heightInteger')).min(240, message('heightMin')).max(4320, message('heightMax')),
    fps: z
      .number()
      .min(1, message('fpsMin'))
      .max(240, message('fpsMax'))
      .refine(isSupportedProjectFps, message('fpsUnsupported')),
    backgroundColor: z.string().regex(HEX_COLOR, message('invalidHexColor')).optional(),
    colorBlending: z.enum(['linear', 'srgb']).optional(),
    textParentScale: z.enum(['scale', 'reflow']).optional(),
    motionBlur: z
      .object({
        shutterAngle: within(shutterAngle),
        shutterPhase: within(shutterPhase),
        samplesPerFrame: within(samplesPerFrame).int(),
        adaptiveSampleLimit: within(adaptiveSampleLimit).int(),
      })
      .partial()
      .optional(),
    colorSpace: z.enum(['srgb', 'display-p3']).optional(),
    loudness: z.enum(['off', 'social', 'web']).optional(),
  })
}
