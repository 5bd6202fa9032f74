/*
 * Draws the tiles of text presets: a still for a designed style, and for a motion a still joined
 * by a film while the tile is active. Both build a text item that belongs to no timeline and pass
 * it on as a layer. The hover clock supplies the film's frame, and a null frame means that no film
 * is mounted. A film waits its turn in the preview queue, then redraws the newest frame until it
 * unmounts or the editor starts to play.
 */
import { useEffect, useRef } from 'react'
import { applyTextPreset } from '@/animation/presets/preset-plans'
import type { TextPreset } from '@/animation/presets/records'
import type { Size } from '@/base/geometry'
import { createTextItem } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TextItem } from '@/document/records'
import { withOffscreenRenderer } from '@/render/frame/stills'
import { useTranslate } from '@/ui/kit/use-translate'
import { DrawnPicture } from './drawn-picture'
import { TILE_FILM_FRAMES, useHoverClock } from './hover-clock'
import { queuePreview } from './preview-queue'
import {
  createTileComposition,
  drawStage,
  type PreviewStage,
  type StageLayer,
  TILE_PICTURE,
} from './preview-stage'

const STYLE_CANVAS: Size = { width: 480, height: 360 }
const MOTION_CANVAS: Size = { width: 320, height: 180 }
const MOTION_STAGE: PreviewStage = { ...MOTION_CANVAS, fps: 30, background: 'transparent' }
const MOTION_FONT_SIZE = 58

/** The frame at which a look says most while its tile rests. */
const RESTING_FRAMES: Partial<Record<TextPreset['slot'], number>> = { in: 9, out: 51 }

/** A designed title, alone on a small frame. */
function textStyleStage(presetId: string): { layer: StageLayer; stage: PreviewStage } {
  // One frame long, because the style is drawn at frame 0 and nowhere else.
  const item = createTextItem({
    trackId: 'text-style-tile',
    from: 0,
    durationInFrames: 1,
    canvasWidth: STYLE_CANVAS.width,
    canvasHeight: STYLE_CANVAS.height,
    textStylePresetId: presetId,
  })
  // Replaces the vertical position that the new item came with and keeps the rest of its
  // transform.
  const transform = { ...item.transform, y: 0 }
  return {
    layer: { item: { ...item, id: `text-style-${presetId}`, transform } },
    stage: { ...STYLE_CANVAS, fps: 30, background: 'transparent' },
  }
}

/** A sample text that moves as the preset has it. */
export function textPresetPose(
  preset: TextPreset,
  sample: string,
  box: Size & { fontSize: number },
): StageLayer {
  // Lasts exactly as long as the film, so a motion at the end of the item still falls within the
  // frames that a tile plays.
  const item: TextItem = {
    id: 'preset-thumbnail',
    trackId: 'preset-thumbnail',
    type: 'text',
    from: 0,
    durationInFrames: TILE_FILM_FRAMES,
    label: sample,
    text: sample,
    fontSize: box.fontSize,
    fontFamily: 'Inter',
    fontWeight: 'semibold',
    color: '#ffffff',
    textAlign: 'center',
    verticalAlign: 'middle',
    lineHeight: 1,
    transform: { x: 0, y: 0, width: box.width, height: box.height, rotation: 0, opacity: 1 },
  }
  // The frame rate must be that of the stage, or the preset's timing would not match the frames
  // that are drawn.
  const context = { fps: MOTION_STAGE.fps, applicationId: 'thumbnail' }
  const { animators, textChanges, caret, legacy, keys } = applyTextPreset(preset, item, undefined, context)
  // Each part is added only when the preset yields it. Animators, text changes, caret and the
  // legacy effect go onto the item, while keys travel beside it as keyframes under the item's id.
  return {
    item: {
      ...item,
      ...(animators.length > 0 && { textAnimators: animators }),
      ...(textChanges && { textChanges }),
      ...(caret && { textCaret: caret }),
      ...(legacy && { textMotion: { [legacy.slot]: legacy.effect } }),
    },
    ...(keys && { keyframes: { itemId: item.id, properties: keys } }),
  }
}

export function TextStylePicture({ presetId }: { presetId: string }) {
  // The title is built inside `draw`, so rendering the component lays out nothing by itself.
  const draw = () => {
    const { layer, stage } = textStyleStage(presetId)
    return drawStage(stage, layer, 0, STYLE_CANVAS)
  }
  return <DrawnPicture name={`text style ${presetId}`} draw={draw} />
}

/** A moment of the motion, and all of it while the tile is active. */
export function TextMotionPicture({ preset, active }: { preset: TextPreset; active: boolean }) {
  const translate = useTranslate()
  // Also part of the still's name, so the picture is named differently when the language changes
  // the sample.
  const sample = translate('library.sampleText')
  const frame = useHoverClock(active)
  const makeLayer = () => textPresetPose(preset, sample, { ...MOTION_CANVAS, fontSize: MOTION_FONT_SIZE })
  // An `in` preset rests at frame 9 and an `out` preset at frame 51; any other slot rests a third
  // of the way through the film.
  const drawResting = () =>
    drawStage(MOTION_STAGE, makeLayer(), RESTING_FRAMES[preset.slot] ?? TILE_FILM_FRAMES / 3, TILE_PICTURE)
  return (
    <>
      <DrawnPicture name={`text motion ${preset.id} ${sample}`} draw={drawResting} />
      {frame !== null && <LayerFilm stage={MOTION_STAGE} frame={frame} makeLayer={makeLayer} />}
    </>
  )
}

/** Keeps its renderer for as long as it is shown. */
export function LayerFilm(props: {
  /**
   * Read once, when the film mounts, as is the layer. Later changes need a new mount; only `frame`
   * is followed.
   */
  stage: PreviewStage
  frame: number
  /** Of the film's pixels. */
  size?: Size
  makeLayer(): StageLayer
}) {
  const { stage, frame, size = TILE_PICTURE, makeLayer } = props
  const canvas = useRef<HTMLCanvasElement>(null)
  // The effect runs once and would otherwise keep the first frame it saw. The ref carries the
  // newest frame into the running loop.
  const wanted = useRef(frame)
  wanted.current = frame
  // biome-ignore lint/correctness/useExhaustiveDependencies: a film shows one layer from its start to its end.
  useEffect(() => {
    const end = new AbortController()
    const composition = createTileComposition(makeLayer(), stage)
    const play = () =>
      withOffscreenRenderer(
        composition,
        'preview',
        async (orchestrator, drawn) => {
          // The renderer is held as long as this loop runs. Once playback has ended it, nothing
          // starts it again until the film is mounted anew.
          while (!end.signal.aborted && !PlaybackStore.getState().isPlaying) {
            await orchestrator.renderFrame(wanted.current)
            // The canvas may be gone by the time the frame is rendered, so each use of it allows
            // for null.
            const context = canvas.current?.getContext('2d')
            // Frames can be transparent, and without clearing, earlier ones would show through.
            context?.clearRect(0, 0, drawn.width, drawn.height)
            context?.drawImage(drawn, 0, 0)
            canvas.current?.setAttribute('data-drawn', 'true')
            // Draws at most once per screen refresh and lets other work run in between.
            await new Promise(requestAnimationFrame)
          }
        },
        { renderSize: size, quietFonts: true },
      )
    // The same signal goes to the queue and the loop, so one abort covers a film that still waits
    // and one that already plays.
    queuePreview(play, end.signal)
    return () => end.abort()
  }, [])
  return <canvas ref={canvas} {...size} />
}
