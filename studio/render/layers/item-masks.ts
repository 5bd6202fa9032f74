/*
 * Turns a layer's mask records into an ordered plan and paints it so that the target's alpha ends
 * up as the layer's coverage. Each step is drawn white on a pooled canvas of its own, then merged
 * into the target with the composite operation of its mode. Plans without lighten or darken merge
 * in alpha directly; the others merge as opaque gray, which is turned into alpha once at the end.
 * The merging is written as generators that pause between steps, when no step's mask canvas is on
 * loan.
 */
import { runInSlices } from '@quobrix/agent-core/event-loop'
import type { CanvasPool } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import type { Size } from '@/base/geometry'
import { isMaskActive } from '@/document/core/picture-traits'
import type { Mask } from '@/document/records'
import type { RenderContext } from '../records'
import { lumaToAlpha } from './luma-alpha'
import { fillMaskPath, type MaskGeometry, type MaskStep } from './mask-path'
import { drawPointFeathers } from './mask-point-feather'

/** A layer's own masks, ready to draw in their order. */
export interface MaskPlan {
  /** The first one takes away, so all shows before it. */
  startFull: boolean
  /** A mask compares brightness, which the alpha of a canvas can't: all are drawn in gray. */
  gray: boolean
  steps: readonly MaskStep[]
}

/**
 * Over full coverage, a subtract step with alpha 0.5 leaves 1 × (1 − 0.5) = 0.5; an intersect step
 * multiplies what is there by its own alpha.
 */
const ALPHA_OPERATIONS: Record<MaskStep['mode'], GlobalCompositeOperation> = {
  add: 'source-over',
  subtract: 'destination-out',
  intersect: 'destination-in',
  difference: 'xor',
  lighten: 'source-over',
  darken: 'destination-in',
}

/**
 * Brightness stands for coverage: 0.6 and 0.5 screen to 0.8 and multiply to 0.3. Subtract
 * multiplies too, because composeGray has already inverted its mask.
 */
const GRAY_OPERATIONS: Record<MaskStep['mode'], GlobalCompositeOperation> = {
  add: 'screen',
  subtract: 'multiply',
  intersect: 'multiply',
  difference: 'difference',
  lighten: 'lighten',
  darken: 'darken',
}

/** Null when no mask takes part; that is also the test for having masks. */
export function layerMaskPlan(masks: readonly Mask[] | undefined): MaskPlan | null {
  const steps = (masks ?? []).filter(isMaskActive).map((mask): MaskStep => {
    const { path, mode = 'add', feather = 0, opacity = 100, expansion = 0, inverted = false } = mask
    // One vertex with its own feather switches the whole mask to point feathers. With a mask
    // feather of 4, vertex feathers of 10, none, none become 10, 4, 4.
    const hasOwnFeathers = path.some((vertex) => vertex.feather !== undefined)
    return {
      vertices: path,
      mode,
      alpha: clampUnit(opacity / 100),
      feather,
      ...(hasOwnFeathers && { pointFeathers: path.map((vertex) => vertex.feather ?? feather) }),
      expansion,
      inverted,
    }
  })
  // Inactive masks are already gone here, so the first active one decides whether the canvas
  // starts full.
  const first = steps[0]?.mode
  if (!first) return null
  return {
    startFull: first === 'subtract' || first === 'intersect' || first === 'darken',
    gray: steps.some(({ mode }) => mode === 'lighten' || mode === 'darken'),
    steps,
  }
}

/** On an empty canvas: its alpha tells what the masks let through. */
export async function drawItemMasks(
  context: OffscreenCanvasRenderingContext2D,
  plan: MaskPlan,
  geometry: MaskGeometry,
  rctx: MaskContext,
): Promise<void> {
  const { canvasPool: pool } = rctx
  const { width, height } = context.canvas
  const draw = (step: MaskStep, paint: (mask: OffscreenCanvas) => void) =>
    withStepMask(step, geometry, { width, height }, pool, paint)
  if (plan.gray) {
    await runInSlices(composeGray(context, plan, draw, pool))
    // Must follow the last step: the gray canvas is opaque throughout, so its alpha tells nothing
    // before this.
    await lumaToAlpha(context, false, rctx)
  } else await runInSlices(composeAlpha(context, plan, draw))
}

type MaskContext = Pick<RenderContext, 'canvasPool' | 'canvasSettings' | 'gpu'>

/** A layer may have any number of masks, and each may take some milliseconds. */
type Composing = Generator<void, void>

/**
 * The mask is on loan: its canvas returns to the pool as soon as `paint` returns, so `paint` must
 * neither keep it nor draw it later.
 */
type DrawStep = (step: MaskStep, paint: (mask: OffscreenCanvas) => void) => void

function* composeAlpha(
  context: OffscreenCanvasRenderingContext2D,
  plan: MaskPlan,
  draw: DrawStep,
): Composing {
  if (plan.startFull) fillAll(context, '#ffffff')
  for (const step of plan.steps) {
    draw(step, (mask) => {
      context.globalCompositeOperation = ALPHA_OPERATIONS[step.mode]
      context.globalAlpha = step.alpha
      context.drawImage(mask, 0, 0)
      // Canvas state outlasts the callback, so the alpha is put back; the operation stays as the
      // last step set it.
      context.globalAlpha = 1
    })
    yield
  }
}

function* composeGray(
  context: OffscreenCanvasRenderingContext2D,
  plan: MaskPlan,
  draw: DrawStep,
  pool: CanvasPool,
): Composing {
  const { width, height } = context.canvas
  fillAll(context, plan.startFull ? '#ffffff' : '#000000')
  const gray = pool.acquire({ width, height })
  try {
    for (const step of plan.steps) {
      draw(step, (mask) => {
        // A subtract step leaves `difference` set, and black drawn with that would change nothing:
        // the previous step's gray would stay.
        gray.ctx.globalCompositeOperation = 'source-over'
        fillAll(gray.ctx, '#000000')
        gray.ctx.globalAlpha = step.alpha
        gray.ctx.drawImage(mask, 0, 0)
        gray.ctx.globalAlpha = 1
        // Difference with white inverts: a mask gray of 0.25 becomes 0.75, and multiplying by that
        // takes a quarter away.
        if (step.mode === 'subtract') {
          gray.ctx.globalCompositeOperation = 'difference'
          fillAll(gray.ctx, '#ffffff')
        }
        context.globalCompositeOperation = GRAY_OPERATIONS[step.mode]
        context.drawImage(gray.canvas, 0, 0)
      })
      yield
    }
  } finally {
    pool.release(gray.canvas)
  }
}

/** White where the step's mask lies. */
function withStepMask(
  step: MaskStep,
  geometry: MaskGeometry,
  size: Size,
  pool: CanvasPool,
  paint: (mask: OffscreenCanvas) => void,
): void {
  const { canvas, ctx } = pool.acquire(size)
  try {
    // Half the feather, in canvas pixels, is the blur radius: a feather of 20 at a pixel scale of
    // 0.5 gives 5. Point feathers go first, even where this is 0.
    const blur = (step.feather * geometry.pixelScale) / 2
    if (step.pointFeathers)
      drawPointFeathers(ctx, { ...step, pointFeathers: step.pointFeathers }, geometry, pool)
    else if (blur > 0) drawBlurredPath(ctx, step, geometry, blur, pool)
    else fillMaskPath(ctx, step, geometry)
    // Xor with opaque white turns an alpha of 0.3 into 0.7. It comes after the feathering, so a
    // soft edge stays soft.
    if (step.inverted) {
      ctx.globalCompositeOperation = 'xor'
      fillAll(ctx, '#ffffff')
    }
    paint(canvas)
  } finally {
    pool.release(canvas)
  }
}

/** Drawn with a margin, so that the blur doesn't fade where the mask leaves the canvas. */
function drawBlurredPath(
  context: OffscreenCanvasRenderingContext2D,
  step: MaskStep,
  geometry: MaskGeometry,
  radius: number,
  pool: CanvasPool,
): void {
  // The blur radius is a standard deviation, and beyond three of them hardly anything is left. A
  // radius of 5 gives a margin of 16 on each side.
  const margin = Math.ceil(3 * radius) + 1
  const { width, height } = context.canvas
  const padded = pool.acquire({ width: width + 2 * margin, height: height + 2 * margin })
  try {
    padded.ctx.translate(margin, margin)
    fillMaskPath(padded.ctx, step, geometry)
    context.filter = `blur(${radius}px)`
    context.drawImage(padded.canvas, -margin, -margin)
    // The same context may be filled next to invert the mask, and that fill must not be blurred.
    context.filter = 'none'
  } finally {
    pool.release(padded.canvas)
  }
}

/**
 * Obeys the operation and alpha that the context has at the time, which is how callers invert with
 * it.
 */
function fillAll(context: OffscreenCanvasRenderingContext2D, color: string): void {
  context.fillStyle = color
  context.fillRect(0, 0, context.canvas.width, context.canvas.height)
}
