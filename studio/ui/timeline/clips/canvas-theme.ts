/*
 * Reads the colours and the font of timeline clips from CSS custom properties, so that canvas
 * drawing follows the style sheet. Each exported reader goes through a small cache that holds one
 * result and reads again when the theme of the document changes. A full read fills the kinds with
 * properties of their own first and copies them to their aliases after that.
 */
import type { ItemType } from '@/document/records'

/** The colours of the style sheet as a canvas takes them. */
export interface TimelineCanvasTheme {
  fontFamily: string
  fills: Record<ItemType, string>
  texts: Record<ItemType, string>
  /** Only of kinds that set one. */
  primaries: Partial<Record<ItemType, string>>
  edge: string
  ring: string
  failedFill: string
  failedText: string
  captionFill: string
  captionText: string
}

/**
 * Each kind has to be here or among the aliases. The records below start as empty objects under a
 * cast, so the compiler does not report a kind that is missing, and its colour would be undefined.
 */
const THEMED_TYPES: readonly ItemType[] = [
  'video',
  'audio',
  'image',
  'text',
  'subtitle',
  'shape',
  'graphic',
  'composition',
  'model',
  'adjustment',
]

/** Kinds that look like another one. */
const ALIASES: readonly (readonly [alias: ItemType, kind: ItemType])[] = [
  ['lottie', 'graphic'],
  ['camera', 'model'],
  ['light', 'model'],
  ['controller', 'adjustment'],
]

/**
 * Can stand above oncePerTheme because function declarations are hoisted.
 */
export const canvasTheme = oncePerTheme(readCanvasTheme)

/** Of the canvases that carry waveforms. */
export const waveformColor = oncePerTheme((canvas) => getComputedStyle(canvas).color)

/** Reading styles in the middle of a gesture is dear. */
export function oncePerTheme<Look>(read: (element: HTMLElement) => Look): (element: HTMLElement) => Look {
  // One entry for all elements, not one for each: the first element that asks under a theme
  // decides for the others, so a reader should be given elements that share their styles.
  let known: { theme: string; look: Look } | null = null
  return (element) => {
    const { className, dataset } = document.documentElement
    // Only the class and the theme attribute of the root element count. A style that changes
    // without either of them is not read again.
    const theme = `${className} ${dataset.theme}`
    if (known?.theme !== theme) known = { theme, look: read(element) }
    return known.look
  }
}

function readCanvasTheme(element: HTMLElement): TimelineCanvasTheme {
  const style = getComputedStyle(element)
  // A property that is not set reads as empty and gives way to the standard; the trim also catches
  // one that holds nothing but spaces.
  const read = (name: string, standard: string) => style.getPropertyValue(name).trim() || standard
  const baseFill = read('--color-timeline-baseclip', '#42454e')
  const baseText = read('--color-timeline-baseclip-text', '#eef0f3')
  const fills = {} as Record<ItemType, string>
  const texts = {} as Record<ItemType, string>
  const primaries: Partial<Record<ItemType, string>> = {}
  for (const type of THEMED_TYPES) {
    fills[type] = read(`--color-timeline-${type}`, baseFill)
    texts[type] = read(`--color-timeline-${type}-text`, baseText)
    const primary = read(`--color-timeline-${type}-primary`, '')
    if (primary) primaries[type] = primary
  }
  // Runs after the loop above, since it copies what that has filled in; the second name of a pair
  // must therefore be a themed kind.
  for (const [alias, type] of ALIASES) {
    fills[alias] = fills[type]
    texts[alias] = texts[type]
    if (primaries[type]) primaries[alias] = primaries[type]
  }
  return {
    fontFamily: style.fontFamily || 'sans-serif',
    fills,
    texts,
    primaries,
    edge: read('--timeline-bg', '#1c1c1c'),
    ring: read('--color-timeline-ring', '#3b9bff'),
    failedFill: read('--color-timeline-failed', '#2d1e1b'),
    failedText: read('--color-timeline-failed-text', '#f8917f'),
    captionFill: read('--color-timeline-caption', '#aa3869'),
    captionText: read('--color-timeline-caption-text', '#f9dde8'),
  }
}
