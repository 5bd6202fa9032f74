/*
 * Draws a small canvas that passes from one sample shot to the other, with the GPU pipeline where
 * it yields a picture and with plain canvas drawing otherwise. Work is queued only once the canvas
 * comes into view: first a resting frame, then endless rounds if the tile is active. A change of
 * presentation, direction, shader or activity starts everything over. One abort signal ends the
 * queued work, the shader subscriptions and the loop.
 */
import { useEffect } from 'react'
import type { CanvasSettings } from '@/animation/records'
import { evaluateEasing } from '@/animation/values/easing'
import { onCanvasesLost } from '@/base/canvas-loss'
import { context2D } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import { useElement } from '@/base/use-element'
import { PlaybackStore } from '@/document/core/playback-store'
import type { EasingConfig, EffectValues, Transition } from '@/document/records'
import { subscribeCustomShaders } from '@/gpu/shaders/custom-shaders'
import { subscribeShaderStatus } from '@/gpu/shaders/shader-status'
import { shaderTransitionKey } from '@/gpu/transitions/shader-transitions'
import type { TransitionPipeline } from '@/gpu/transitions/transition-pipeline'
import {
  drawCanvasTransitionPreview,
  ensureTransitionPreviewPipeline,
  TRANSITION_PREVIEW_SIZE,
} from '@/gpu/transitions/transition-preview'
import { transitionValuesAt } from '@/gpu/transitions/transition-values'
import { queuePreview } from './preview-queue'
import { transitionSamples } from './transition-samples'

interface TransitionPreviewProps {
  presentationId: string
  direction?: string
  properties?: Record<string, unknown>
  easing?: EasingConfig
  /** Draws it where the presentation is `shader`. */
  shaderId?: string
  shaderValues?: EffectValues
  /** It plays; else it stands on its way. */
  active: boolean
}

/**
 * Milliseconds of one full round, with the still parts at both ends included.
 */
const ROUND_MS = 1900
/** Where most looks show both shots, and none its blank middle. */
const RESTING_PROGRESS = 0.4
/** Shares of a round in which each shot stands still. */
const STILL_SHARE = 0.15

/** Lengths are made for films, not for tiles. */
const CANVAS: CanvasSettings = {
  ...TRANSITION_PREVIEW_SIZE,
  logicalWidth: 960,
  logicalHeight: 540,
  fps: 30,
  colorSpace: 'srgb',
  colorBlending: 'srgb',
  hdrPeak: 1,
  strictEffects: false,
}
/**
 * Fills the fields that a transition must have; `drawer` adds the presentation and the look.
 */
const PREVIEWED: Omit<Transition, 'presentation'> = {
  id: 'preview',
  type: 'crossfade',
  timing: 'linear',
  leftClipId: 'a',
  rightClipId: 'b',
  trackId: 'preview',
  durationInFrames: 30,
  alignment: 0.5,
}

/** Goes from one sample shot to another as the transition does. */
export function TransitionPreview({ active, easing, ...look }: TransitionPreviewProps) {
  const canvas = useElement<HTMLCanvasElement>()
  const { presentationId, direction, shaderId } = look
  // biome-ignore lint/correctness/useExhaustiveDependencies: the settings of a tile stay with its transition.
  useEffect(() => {
    const end = new AbortController()
    const show = async () => {
      const pipeline = await ensureTransitionPreviewPipeline()
      if (!shaderId) await pipeline?.prepare([presentationId])
      // Both waits above can outlast the component, so nothing touches the canvas before this
      // check.
      if (end.signal.aborted || !canvas.current) return
      const shown = canvas.current
      // Reassigned when a shader changes. The loop calls the variable and not a copy, so it goes
      // on with the new drawer at its next frame.
      let draw = drawer(shown, pipeline, look)
      draw(RESTING_PROGRESS)
      if (shaderId) {
        // It may still compile, or be written anew.
        const drawAgain = () => {
          draw = drawer(shown, pipeline, look)
          draw(RESTING_PROGRESS)
        }
        const stops = [subscribeShaderStatus(drawAgain), subscribeCustomShaders(drawAgain)]
        // No wait lies between the abort check and this listener, so an abort cannot slip in
        // between and leave the subscriptions running.
        end.signal.addEventListener('abort', () => {
          for (const stop of stops) stop()
        })
      }
      // With reduced motion the resting frame stays, even on an active tile.
      if (!active || matchMedia('(prefers-reduced-motion: reduce)').matches) return
      const start = performance.now()
      requestAnimationFrame(function step(now) {
        // Once the editor plays, the loop is over and the last frame stays until the effect runs
        // again.
        if (end.signal.aborted || PlaybackStore.getState().isPlaying) return
        // The time given to a frame callback can lie slightly before `start`; the maximum keeps
        // the first share from going negative before the modulo.
        const share = ((Math.max(0, now - start) / ROUND_MS) % 1) - STILL_SHARE
        // At 950 ms the share is 0.5 - 0.15 = 0.35, and 0.35 / 0.7 puts the transition at 0.5. At
        // 190 ms it is -0.05, clamped to 0, and at 1805 ms 0.8 / 0.7 is clamped to 1.
        const moved = clampUnit(share / (1 - 2 * STILL_SHARE))
        draw(easing ? evaluateEasing(moved, easing) : moved)
        requestAnimationFrame(step)
      })
    }
    const observer = new IntersectionObserver(([entry]) => {
      if (!entry?.isIntersecting) return
      // One sighting is enough; otherwise each scroll past the tile would queue it again.
      observer.disconnect()
      queuePreview(show, end.signal)
    })
    const showInView = () => observer.observe(canvas.current)
    showInView()
    // After a loss the canvas must be drawn again. Observing anew reports whether it is in view,
    // so a visible tile is redrawn and a hidden one waits.
    const release = onCanvasesLost(showInView)
    return () => {
      release()
      observer.disconnect()
      end.abort()
    }
  }, [presentationId, direction, shaderId, active])
  return <canvas ref={canvas} {...TRANSITION_PREVIEW_SIZE} />
}

/** On the GPU, or without it where there is none. */
function drawer(
  canvas: HTMLCanvasElement,
  pipeline: TransitionPipeline | null,
  look: Omit<TransitionPreviewProps, 'active' | 'easing'>,
): (progress: number) => void {
  const { presentationId, direction, properties, shaderId, shaderValues } = look
  const id = shaderId ? shaderTransitionKey(shaderId) : presentationId
  const { width, height } = TRANSITION_PREVIEW_SIZE
  const samples = transitionSamples()
  const context = context2D(canvas)
  const holder = {}
  const transition = {
    ...PREVIEWED,
    presentation: presentationId,
    properties: properties as Transition['properties'],
    shaderId,
    shaderValues,
  }
  // Worked out once per drawer and reused for each progress, so new values need a new drawer.
  const values = transitionValuesAt({ transition }, 0, CANVAS)
  return (progress) => {
    const drawn = pipeline?.render(...[id, samples.a, samples.b, progress, width, height, direction, values])
    if (drawn) {
      context.clearRect(0, 0, width, height)
      context.drawImage(drawn, 0, 0)
    } else if (!shaderId) {
      // Reached when there is no pipeline or it gave no picture. A custom shader has no canvas
      // drawing to fall back on, so its canvas is left as it is.
      const request = { presentationId, direction, properties: values }
      drawCanvasTransitionPreview(context, canvas, samples, request, holder, progress)
    }
    // A shader that could not be drawn yet leaves the mark off until a later draw succeeds.
    if (drawn || !shaderId) canvas.dataset.drawn = 'true'
  }
}
