/*
 * Adds brush strokes to the painting of a Liquify effect and returns it as a JSON string. The
 * stored strokes are parsed, the new ones appended in the same shape, and the combined painting is
 * parsed again before it is serialized. Nothing is written here: the caller receives the string or
 * a refusal.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import type { Canvas, EffectEntry } from '@/document/records'
import { parseLiquifyStrokes } from '@/effects/distort/liquify'
import type { LiquifyPainting } from '@/effects/records'
import { refuseInvalid } from '../../core/errors'

type PaintLiquify = Extract<FinishingOperation, { type: 'paint_liquify' }>

const LIQUIFY_EFFECT_TYPE = 'gpu-liquify'

/** The painting of the effect with the new strokes on top, as the effect stores it. */
export function paintedStrokes(
  { effect }: EffectEntry,
  { strokes, replace }: PaintLiquify,
  { width, height }: Canvas,
): string {
  if (effect.gpuEffectType !== LIQUIFY_EFFECT_TYPE) {
    refuseInvalid(
      'paint_liquify paints a Liquify effect. Name a gpu-liquify effectId from inspect_finishing.',
    )
  }
  const added = strokes.map(({ points, ...brush }) => ({
    ...brush,
    points: points.map(({ x, y }): [number, number] => [x, y]),
  }))
  // With replace set, the stored painting is not even read, so one that no longer parses cannot
  // get in the way.
  const before = replace ? undefined : paintingOf(effect.params.strokes)
  // An existing painting keeps its own aspect even if the canvas has changed since; a new one
  // takes the canvas's, 1920 / 1080 for example. Old strokes come first, so new ones lie on top.
  const painting = {
    aspect: before?.aspect ?? width / height,
    strokes: [...(before?.strokes ?? []), ...added],
  }
  // Parsing the combined painting applies the parser's rules to old and new strokes together, so a
  // small addition may be refused because of what is already there.
  const parsed = parseLiquifyStrokes(painting)
  if ('painting' in parsed) return JSON.stringify(parsed.painting)
  return refuseInvalid(
    `The painting would not hold: ${parsed.problem}. Paint less, or set replace to start it over.`,
  )
}

/** Without strokes there is nothing to keep, not even the shape of the frame. */
function paintingOf(strokes: unknown): LiquifyPainting | undefined {
  // Stored strokes that do not parse count as no painting, so the new strokes start afresh.
  const parsed = parseLiquifyStrokes(strokes)
  return 'painting' in parsed && parsed.painting.strokes.length > 0 ? parsed.painting : undefined
}
