import type { Rect, Size } from '@/base/geometry'
import { translateOr } from '@/base/translate'
import type { CaptionItem, CaptionPresentation, CaptionWord } from '@/document/records'
import { defaultCaptionStyle } from '@/document/values/caption-box'
import { DEFAULT_CAPTION_POSITION } from '@/text/captions/placement'
import { resolveCaptionRecipe } from '@/text/captions/recipes'
import { splitSpokenText } from '@/text/captions/spoken-text'
import type { PreviewStage, StageLayer } from '../presets/preview-stage'

interface CaptionLook {
  presentation: CaptionPresentation
  /** Fields of the captions that the look is laid over. */
  style?: Partial<CaptionItem>
  /** In place of the look's own sample. */
  text?: string
  /** The part of the canvas that the stage shows. */
  rect?: Rect
  /** The look stands where it would on the canvas, not in its middle. */
  keepPosition?: boolean
  /** What is seen at rest: the look with a word being said, or the way in which it comes. */
  rest?: 'style' | 'motion'
}

const CANVAS: Size = { width: 1280, height: 720 }
const MIDDLE: Rect = { x: 400, y: 290, width: 480, height: 140 }
const FPS = 30
const WORD_SECONDS = 0.4
const SHORTEST_SECONDS = 2
/** Into the first word, where the captions are still on their way. */
const ARRIVING_SECONDS = 0.08

/** One caption that says a sample in a look, on a stage of its own. */
export function captionLookStage(look: CaptionLook): {
  layer: StageLayer
  stage: PreviewStage
  restFrame: number
} {
  const { presentation, style, rect = MIDDLE, keepPosition = false, rest = 'style' } = look
  const sample = () =>
    translateOr('captionStyles.sample', resolveCaptionRecipe(presentation)?.previewText ?? '')
  const words = timeWords(look.text ?? sample())
  const seconds = Math.max(SHORTEST_SECONDS, words.at(-1)?.endSeconds ?? 0)
  const text = words.map((word) => word.text).join(' ')
  const item: CaptionItem = {
    ...(defaultCaptionStyle(CANVAS.width, CANVAS.height) as CaptionItem),
    ...style,
    id: 'caption-look',
    trackId: 'caption-look',
    type: 'subtitle',
    from: 0,
    durationInFrames: Math.round(seconds * FPS) + 1,
    label: text,
    source: { type: 'subtitle-import' },
    captionPresentation: keepPosition ? presentation : inTheMiddle(presentation),
    cues: [{ id: 'sample', startSeconds: 0, endSeconds: seconds, text, words }],
    transform: {
      ...CANVAS,
      x: CANVAS.width / 2 - rect.x - rect.width / 2,
      y: CANVAS.height / 2 - rect.y - rect.height / 2,
      rotation: 0,
      opacity: 1,
    },
  }
  const restSeconds = rest === 'motion' ? ARRIVING_SECONDS : WORD_SECONDS * (words.length > 1 ? 1.9 : 0.9)
  return {
    layer: { item },
    stage: { width: rect.width, height: rect.height, fps: FPS, background: '#000000' },
    restFrame: Math.round(restSeconds * FPS),
  }
}

function timeWords(text: string): CaptionWord[] {
  return splitSpokenText(text).map((word, at) => ({
    id: `sample-${at}`,
    text: word,
    startSeconds: at * WORD_SECONDS,
    endSeconds: (at + 1) * WORD_SECONDS,
  }))
}

function inTheMiddle({
  canvasScale: _scale,
  canvasRotation: _rotation,
  timingOffsetSeconds: _offset,
  ...look
}: CaptionPresentation): CaptionPresentation {
  return { ...look, position: DEFAULT_CAPTION_POSITION }
}
