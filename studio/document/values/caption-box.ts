/*
 * Works out where captions stand by default and how they look, and names the shape of a canvas.
 * The platform's safe area is the base: the box is centred across it, placed at a fixed share of
 * the canvas height, and made as high as the nearer edge of the area permits. Sizes pass through
 * one helper first, so that a canvas without a usable size still gives a box of at least 1 px.
 */
import { safeAreaRect } from '@quobrix/agent-core/safe-areas'
import type { CaptionItem } from '../records'

/** Of the canvas's short side. */
const SAFE_INSET = 0.02
/** Of the canvas's width. */
const WIDTH = 0.84
/** Of the canvas's height. */
const FONT_SIZE = 0.045

const ASPECT_LABELS: readonly (readonly [aspect: number, label: string])[] = [
  [9 / 16, '9:16 vertical'],
  [4 / 5, '4:5 feed'],
  [1, '1:1 square'],
  [4 / 3, '4:3 landscape'],
  [16 / 9, '16:9 landscape'],
]
/**
 * Taken on width / height. The known aspects lie further apart than twice this, so at most one of
 * them matches.
 */
const ASPECT_SLACK = 0.015
/** A canvas with sides closer than this is neither upright nor wide. */
const NEARLY_SQUARE = 0.8

export function canvasAspectLabel(width: number, height: number): string {
  // Without a height there is no ratio, and the canvas passes for square.
  const aspect = height > 0 ? width / height : 1
  const known = ASPECT_LABELS.find(([value]) => Math.abs(value - aspect) <= ASPECT_SLACK)
  if (known) return known[1]
  if (aspect < NEARLY_SQUARE) return 'Vertical canvas'
  // The bound for wide canvases is 1 / 0.8 = 1.25, so 1100 × 1000 with 1.1 still counts as square.
  return aspect > 1 / NEARLY_SQUARE ? 'Landscape canvas' : 'Square / feed canvas'
}

/** What platform buttons leave free, in canvas px. */
export function platformSafeArea(
  width: number,
  height: number,
): { left: number; top: number; width: number; height: number } {
  return safeAreaRect(undefined, { width: validSide(width), height: validSide(height) })
}

export function captionSafeBand(width: number, height: number): { top: number; bottom: number } {
  const area = platformSafeArea(width, height)
  return { top: area.top, bottom: area.top + area.height }
}

/** Centred on where the lines stand, and as high as the safe band allows in both directions. */
export function defaultCaptionBox(
  width: number,
  height: number,
): { x: number; y: number; width: number; height: number; rotation: 0; opacity: 1 } {
  const canvas = { width: validSide(width), height: validSide(height) }
  const safe = platformSafeArea(canvas.width, canvas.height)
  // The second term keeps the margin small where the safe area is much narrower than the canvas.
  const inset = Math.min(
    SAFE_INSET * Math.min(canvas.width, canvas.height),
    0.1 * Math.min(safe.width, safe.height),
  )
  const centreX = safe.left + safe.width / 2
  // Upright canvases hold the lines a little higher: 0.64 of 1920 is 1228.8 px from the top.
  const centreY = canvas.height * (canvas.height > canvas.width ? 0.64 : 0.7)
  // The smaller distance counts, as the box grows equally up and down from its centre and would
  // otherwise leave the safe band on the nearer side.
  const room = Math.min(centreY - safe.top - inset, safe.top + safe.height - inset - centreY)
  // x and y are offsets from the canvas centre: a centre at 1228.8 of 1920 gives y 269.
  return {
    x: Math.round(centreX - canvas.width / 2),
    y: Math.round(centreY - canvas.height / 2),
    width: Math.max(1, Math.round(Math.min(WIDTH * canvas.width, safe.width - 2 * inset))),
    height: Math.max(1, Math.round(2 * room)),
    rotation: 0,
    opacity: 1,
  }
}

export function defaultCaptionStyle(width: number, height: number): Partial<CaptionItem> {
  // The size follows the height, 86 px for 1920, and does not fall below 12.
  return {
    fontSize: Math.max(12, Math.round(validSide(height) * FONT_SIZE)),
    fontFamily: 'Inter',
    fontWeight: 'semibold',
    fontStyle: 'normal',
    underline: false,
    color: '#ffffff',
    backgroundColor: 'transparent',
    textAlign: 'center',
    verticalAlign: 'middle',
    lineHeight: 1.15,
    letterSpacing: 0,
    textShadow: { offsetX: 0, offsetY: 3, blur: 10, color: 'rgba(0, 0, 0, 0.75)' },
    transform: defaultCaptionBox(width, height),
  }
}

/**
 * NaN, 0 and negative sides become 1, which keeps later divisions and rounding usable.
 */
function validSide(side: number): number {
  return Math.max(1, side || 0)
}
