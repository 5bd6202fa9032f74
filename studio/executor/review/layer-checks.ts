/*
 * Judges one measured layer at one frame by a fixed list of checks, and words each problem so that
 * it tells what to change. checkLayer hands the layer and its frame to the checks one after
 * another; a check answers with one problem or undefined, and none reads the result of another.
 * They share no state and draw nothing: sizes, luminances and shares of visibility arrive ready in
 * the layer and the frame. Where a visibility share or a luminance is absent, the check that needs
 * it stays silent instead of guessing.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { isSeen } from '../perception/backdrops'
import { canvasEdges, fillsCanvas, meets, outsideBy } from '../perception/layer-edges'
import type { InspectedLayer, InspectedText, LayerEdges, LayoutFrame, LuminanceRange } from '../records'

/**
 * The code is a fixed key and the measured amounts go into the message alone, so the same problem
 * keeps its code from frame to frame.
 */
export interface LayerProblem {
  code: string
  message: string
}

type LayerCheck = (layer: InspectedLayer, frame: LayoutFrame) => LayerProblem | undefined

/** px that an edge may miss by. */
const EDGE_TOLERANCE = 2

/** Shares of the short side of the canvas. */
const MIN_TEXT_SIZE = 0.022
/**
 * Text from this size on counts as a title: 54 px on a canvas of 1920 by 1080.
 */
const TITLE_SIZE = 0.05

/** From this share of the canvas height on, text reads at less contrast. */
const LARGE_TEXT_SIZE = 0.04
/**
 * Ratios to 1. On a canvas 1080 px high, text of 43.2 px or more needs 3 and smaller text 4.5.
 */
const LARGE_TEXT_CONTRAST = 3
const MIN_CONTRAST = 4.5
/** A plate lets through nothing worth measuring from here on. */
const SOLID_COVER = 0.9

/** A logo or a sticker is smaller than this share of the canvas. */
const MAX_SMALL_PICTURE_SHARE = 0.15

/**
 * The problems of a layer come out in this order. The functions may stand further down because
 * function declarations are hoisted.
 */
const CHECKS: readonly LayerCheck[] = [
  offScreen,
  cutOff,
  outsideSafeArea,
  textOverflow,
  textCut,
  brokenWord,
  invisible,
  nearClipped,
  textPaintOverflow,
  textRewrap,
  textWidow,
  smallText,
  shortReadingTime,
  lowContrast,
]

export function checkLayer(layer: InspectedLayer, frame: LayoutFrame): LayerProblem[] {
  // A check that finds nothing turns into an empty list, which flatMap drops, so a layer without
  // problems gives [].
  return CHECKS.flatMap((check) => check(layer, frame) ?? [])
}

/** Two luminances as a ratio to 1. */
export function contrastRatio(a: number, b: number): number {
  // The 0.05 keeps the divisor above zero for black: white on black gives 1.05 / 0.05 = 21. With
  // max and min the order of the arguments doesn't matter.
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05)
}

/** A moving layer is judged where it comes to rest. */
function restingBounds({ rest, bounds }: InspectedLayer): LayerEdges {
  return rest ?? bounds
}

function offScreen(layer: InspectedLayer, { canvas }: LayoutFrame): LayerProblem | undefined {
  // A layer in transition may pass outside the frame on its way, so it isn't judged by its place.
  if (layer.transitioning || meets(restingBounds(layer), canvasEdges(canvas))) return undefined
  return { code: 'off_screen', message: 'lies outside the frame: move it into the picture, or remove it' }
}

function cutOff(layer: InspectedLayer, { canvas }: LayoutFrame): LayerProblem | undefined {
  const bounds = restingBounds(layer)
  const outside = outsideBy(bounds, canvasEdges(canvas))
  // A layer that doesn't touch the canvas at all belongs to offScreen; without this condition it
  // would be reported twice.
  const isVisible = meets(bounds, canvasEdges(canvas))
  if (layer.transitioning || !isVisible || outside <= EDGE_TOLERANCE) return undefined
  // Pictures and shapes may run off an edge on purpose; words may not, nor may a small picture.
  if (!layer.text && !isSmallPicture(layer, canvas)) return undefined
  return {
    code: 'cut_off',
    message: `is cut off by the frame, ${Math.round(outside)} px lie outside: move it in or make it smaller`,
  }
}

function outsideSafeArea(layer: InspectedLayer, { canvas, safeArea }: LayoutFrame): LayerProblem | undefined {
  const bounds = restingBounds(layer)
  const outside = outsideBy(bounds, safeArea.rect)
  // Beyond the edge of the canvas cutOff takes over, so one layer never gets both codes at the
  // same frame.
  const isInFrame = outsideBy(bounds, canvasEdges(canvas)) <= EDGE_TOLERANCE
  if (layer.transitioning || !isInFrame || outside <= EDGE_TOLERANCE) return undefined
  if (!layer.text && !isSmallPicture(layer, canvas)) return undefined
  return {
    code: 'outside_safe_area',
    message: `reaches ${Math.round(outside)} px out of the ${safeArea.name} safe area: move it inside`,
  }
}

function textOverflow({ text }: InspectedLayer): LayerProblem | undefined {
  if (!text) return undefined
  // Rounded before the comparison, so that the message and the limit agree: 2.4 px becomes 2 and
  // passes, 2.5 px becomes 3 and is reported.
  const down = Math.round(text.grewBy)
  const across = Math.round(text.overflowX)
  if (Math.max(down, across) <= EDGE_TOLERANCE) return undefined
  const amounts = [
    ...(down > EDGE_TOLERANCE ? [`${down} px past the end of its box`] : []),
    ...(across > EDGE_TOLERANCE ? [`${across} px past the end of a line`] : []),
  ]
  return {
    code: 'text_overflow',
    message: `overflows its box (${amounts.join(', ')}): enlarge the box, or make the text smaller or shorter`,
  }
}

function textCut({ text }: InspectedLayer): LayerProblem | undefined {
  if (!text) return undefined
  // Letters lost on a path take precedence over hidden lines in the message; either count alone is
  // enough for a problem.
  const letters = (text.pathHidden ?? 0) + (text.pathPastEnds ?? 0)
  if (text.hiddenLines === 0 && letters === 0) return undefined
  const missing =
    letters > 0
      ? `${counted(letters, 'letter')} that find no room on the path`
      : `${counted(text.hiddenLines, 'line')} that find no room in the box`
  return { code: 'text_cut', message: `hides ${missing}: give it more room, or shorten the text` }
}

function brokenWord({ text }: InspectedLayer): LayerProblem | undefined {
  // Only the first broken word is named, even if there are more. The default list covers both a
  // layer without text and a text without broken words.
  const [first] = text?.brokenWords ?? []
  if (first === undefined) return undefined
  return {
    code: 'broken_word',
    message: `breaks inside the word ${JSON.stringify(first)}: widen its box or make the text smaller`,
  }
}

function invisible(layer: InspectedLayer, { visibility }: LayoutFrame): LayerProblem | undefined {
  const share = visibility.get(layer.id)
  // No share means that this layer wasn't measured at this frame, which is no proof that it can't
  // be seen.
  if (share === undefined || isSeen(share)) return undefined
  return {
    code: 'invisible',
    message:
      'changes nothing in the picture: it is covered, transparent or the colour of what is behind it. Bring it in front, recolour it or remove it',
  }
}

function nearClipped({ projected }: InspectedLayer): LayerProblem | undefined {
  if (!projected?.nearClipped) return undefined
  return {
    code: 'near_clipped',
    message: "is cut by the camera's near plane: move it away from the camera",
  }
}

/** Of a text that fits its box: one that doesn't is told of already. */
function textPaintOverflow({ text }: InspectedLayer): LayerProblem | undefined {
  if (text && Math.max(text.grewBy, text.overflowX) > EDGE_TOLERANCE) return undefined
  // Sides within the tolerance drop out and the rest are listed with the largest overshoot first.
  // A layer without text ends up with no sides.
  const sides = Object.entries(text?.paintOverflow ?? {})
    .filter(([, pixels]) => pixels > EDGE_TOLERANCE)
    .sort((a, b) => b[1] - a[1])
    .map(([side, pixels]) => `${Math.round(pixels)} px past the ${side}`)
  if (sides.length === 0) return undefined
  return {
    code: 'text_paint_overflow',
    message: `paints its letters outside its layout box (${sides.join(', ')}): what is drawn does not match its layout`,
  }
}

function textRewrap({ text }: InspectedLayer): LayerProblem | undefined {
  if (!text?.reflow || text.lines === 0) return undefined
  const { lines, reflow } = text
  return {
    code: 'text_rewrap',
    message: `re-wraps while it animates: ${counted(lines, 'line')} here, ${reflow.lines} at frame ${reflow.frame}. Key layerScale (scale in a script) instead of its font size or box`,
  }
}

/**
 * Judges titles alone. Five words on two lines, split four and one, are reported; three words on
 * three lines aren't, since words must outnumber lines. Vertical text and a last line set on
 * purpose are left alone.
 */
function textWidow({ text }: InspectedLayer, { canvas }: LayoutFrame): LayerProblem | undefined {
  if (!text || text.vertical || text.deliberateLastLine) return undefined
  const isTitle = text.fontSizePx >= TITLE_SIZE * Math.min(canvas.width, canvas.height)
  // Words that each have a line of their own can't be balanced.
  const endsOnOneWord = text.lines >= 2 && text.lastLineWords === 1 && text.words > text.lines
  if (!isTitle || !endsOnOneWord) return undefined
  return {
    code: 'text_widow',
    message: 'ends on a one-word line: balance its lines (textWrap: balance) or change the copy',
  }
}

function smallText({ text }: InspectedLayer, { canvas }: LayoutFrame): LayerProblem | undefined {
  if (!text || text.words === 0) return undefined
  // Rounded because the message quotes it: a short side of 1080 px gives 23.76, so the limit is 24
  // px.
  const minimum = Math.round(MIN_TEXT_SIZE * Math.min(canvas.width, canvas.height))
  if (text.fontSizePx >= minimum) return undefined
  return {
    code: 'small_text',
    message: `text is ${Math.round(text.fontSizePx)} px, below the ${minimum} px minimum for this frame`,
  }
}

function shortReadingTime(
  { text, ui, durationInFrames }: InspectedLayer,
  { canvas }: LayoutFrame,
): LayerProblem | undefined {
  if (!text || text.words === 0 || text.typed || ui) return undefined
  const { words } = text
  const seconds = durationInFrames / canvas.fps
  // Up to three words are taken in at a glance: one word needs 0.5 s, three need 0.9 s. From four
  // on there is a second to start with, so four words need 1 + 4 / 3, about 2.3 s.
  const needed = words <= 3 ? Math.max(0.5, 0.3 * words) : 1 + words / 3
  if (seconds >= needed) return undefined
  return {
    code: 'short_reading_time',
    message: `is on screen ${seconds.toFixed(1)} s for ${words} words; needs ${needed.toFixed(1)} s`,
  }
}

function lowContrast(
  { id, text }: InspectedLayer,
  { canvas, backgrounds }: LayoutFrame,
): LayerProblem | undefined {
  if (text?.fillLuminance === undefined) return undefined
  const { fillLuminance, plate, outlined, fontSizePx } = text
  // An outline sets the letters off from the picture, so the fill isn't compared with it. On a
  // solid plate the check still applies.
  if (outlined && (plate?.cover ?? 0) < SOLID_COVER) return undefined
  const behind = throughPlate(plate, backgrounds.get(id))
  if (!behind) return undefined
  // The background is a range from dark to light, and the worse of its two ends decides.
  const ratio = Math.min(contrastRatio(fillLuminance, behind.low), contrastRatio(fillLuminance, behind.high))
  const minimum = fontSizePx >= LARGE_TEXT_SIZE * canvas.height ? LARGE_TEXT_CONTRAST : MIN_CONTRAST
  if (ratio >= minimum) return undefined
  return {
    code: 'low_contrast',
    message: `contrast is ${ratio.toFixed(1)}:1 against what is behind it; needs ${minimum}:1`,
  }
}

function throughPlate(
  plate: InspectedText['plate'],
  behind: LuminanceRange | undefined,
): LuminanceRange | undefined {
  if (!plate) return behind
  const { luminance, cover } = plate
  // From this cover on the plate alone is the background, so a result is possible even when
  // nothing was measured behind the layer.
  if (cover >= SOLID_COVER) return { low: luminance, high: luminance }
  // Mixes plate and picture by cover. A black plate with a cover of 0.5 over a range of 0.2 to 0.8
  // gives 0.1 to 0.4. Without a measured range the result stays undefined and lowContrast says
  // nothing.
  const seen = (light: number) => luminance * cover + light * (1 - cover)
  return behind && { low: seen(behind.low), high: seen(behind.high) }
}

function isSmallPicture({ type, bounds }: InspectedLayer, canvas: LayoutFrame['canvas']): boolean {
  const isPicture = type === 'image' || type === 'lottie'
  // On 1920 by 1080 a picture of 500 by 500 px has a share of 0.12 and counts as small; 600 by 600
  // px has 0.17 and may run off the edge.
  const share = (bounds.width * bounds.height) / (canvas.width * canvas.height)
  return isPicture && share < MAX_SMALL_PICTURE_SHARE && !fillsCanvas(bounds, canvas)
}
