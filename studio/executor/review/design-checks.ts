/*
 * Judges the look and the editability of a timeline: stray colours, layers without a proper name,
 * counted numbers fixed in place, and pictures stretched beyond their source. The checks share no
 * state and take the layers as they are. The check of media resolution works on one record at a
 * time, and mediaDraws has to build those records first from the view, its keyframes and its
 * canvas. What fails outright is a main picture that is stretched too far; the other findings here
 * are warnings.
 */
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { deltaE2000, type Lab, labOf, parseHexColor } from '@/base/color'
import { firstOf } from '@/base/known-entries'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { layerColors } from '../perception/layer-colors'
import { canvasEdges, overlapArea } from '../perception/layer-edges'
import type { ReviewFinding, ReviewTimeline } from '../records'
import { isReviewed } from './frame-sampling'
import { layerBoxAt } from './motion/motion-timeline'

/** How large a picture is drawn against its source. */
export interface MediaDrawRecord {
  item: TimelineItem
  /** px of the source. */
  width: number
  /** px on the canvas. */
  drawn: number
  /**
   * Drawn width over source width: above 1 the source is stretched, so 320 px drawn from 200 px
   * gives 1.6.
   */
  scale: number
  /** The share of the frame it covers. */
  covered: number
}

/** Less colourful than this, a colour goes with any brand. */
const BRAND_CHROMA_MIN = 12
/** Degrees; a tint or a shade keeps its hue. */
const BRAND_HUE_TOLERANCE = 30

/**
 * Both limits must be reached before layers are reported, so a few plain names in a small video,
 * or a small share in a large one, pass.
 */
const GENERIC_LABELS_MIN = 5
const GENERIC_SHARE_MIN = 0.3
/**
 * Compared with the whole label, trimmed and in lower case: “Text ” matches, “Text 2” does not.
 */
const GENERIC_LABELS = new Set([
  ...[
    'text',
    'title',
    'shape',
    'rectangle',
    'square',
    'circle',
    'ellipse',
    'triangle',
    'star',
    'polygon',
    'line',
  ],
  ...[
    'path',
    'solid',
    'gradient',
    'image',
    'video',
    'audio',
    'clip',
    'group',
    'null',
    'controller',
    'graphic',
  ],
  ...[
    'composition',
    'compound clip',
    'adjustment',
    'adjustment layer',
    'model',
    'camera',
    'light',
    'lottie',
    'layer',
  ],
])

/**
 * Up to this scale a picture passes without a finding.
 */
const UPSCALE_SOFT = 1.1
/**
 * From this share of the frame on, a picture counts as the main one and can fail instead of warn.
 */
const MAIN_PICTURE_COVER = 0.5
const FOOTAGE_UPSCALE_MAX = 1.3

/** Colours of another hue than those of the brief. */
export function checkBrandColours(
  items: readonly TimelineItem[],
  colors: readonly string[],
): ReviewFinding[] {
  const brand = colors.map(labOfText).filter((lab) => lab !== null)
  // A brief may name colours in words that do not parse as hex. With none left there is nothing to
  // hold the layers against.
  if (brand.length === 0) return []
  // Near-greys are left out because their hue means little. If the brand has nothing but greys,
  // this list is empty and each colourful layer colour counts as a stray.
  const hues = brand.filter(isColourful).map(hueOf)
  const strays = new Map<string, { lab: Lab; itemIds: Set<string> }>()
  for (const item of items) {
    for (const text of layerColors(item)) {
      const lab = labOfText(text)
      if (
        !lab ||
        !isColourful(lab) ||
        hues.some((hue) => hueDistance(hue, hueOf(lab)) <= BRAND_HUE_TOLERANCE)
      ) {
        continue
      }
      // Keeps the # and six digits, so that #FF0000 and #ff0000cc fall under one key.
      const color = text.toLowerCase().slice(0, 7)
      const stray = strays.get(color) ?? { lab, itemIds: new Set<string>() }
      strays.set(color, stray)
      stray.itemIds.add(item.id)
    }
  }
  return [...strays].map(([color, { lab, itemIds }]) => {
    const [itemId] = itemIds
    // The distance is told in the message but decides nothing: the hue has already made the colour
    // a stray. Greys of the brand take part here, though they gave no hue above.
    const difference = Math.round(Math.min(...brand.map((known) => deltaE2000(known, lab))))
    const where = itemIds.size === 1 ? 'one layer' : `${itemIds.size} layers`
    const message = `${color} on ${where} is ΔE ${difference} from the nearest brand colour and another hue; use the brief's colours (${colors.join(', ')}), a tint of one, or a neutral`
    const about = { category: 'brand', code: 'off_brand_colour', severity: 'warn', message } as const
    // With several layers no single one can be pointed at, so the finding goes without an id and
    // its message gives the count.
    return { ...about, ...(itemIds.size === 1 && { itemId }) }
  })
}

/** Layers that nobody has named. */
export function checkGenericLabels(items: readonly TimelineItem[]): ReviewFinding[] {
  // Controllers are counted whether or not isReviewed accepts them, since they too carry a name in
  // the timeline.
  const named = items.filter((item) => item.type === 'controller' || isReviewed(item))
  const generic = named.filter(({ label }) => GENERIC_LABELS.has(label.trim().toLowerCase()))
  if (generic.length < GENERIC_LABELS_MIN || generic.length < GENERIC_SHARE_MIN * named.length) return []
  const message = `${generic.length} of ${named.length} layers are named only by their type (${quoteOutside(firstOf(generic).label)}…); name nodes after what they show (id or name) so the timeline reads`
  return [{ category: 'editability', code: 'generic_labels', severity: 'warn', message }]
}

/** Counted numbers that a person could change only by hand. */
export function checkFixedData(items: readonly TimelineItem[]): ReviewFinding[] {
  const numbers = items.filter((item) => item.type === 'text' && item.textCounter)
  // One recipe anywhere among the layers silences this check, as does a single counted number.
  if (numbers.length < 2 || items.some((item) => item.recipe)) return []
  const message = `${numbers.length} numbers (${quoteOutside(firstOf(numbers).label)}…) are fixed in their layers: build data graphics as a recipe group, each value a param() and the script run with recipe, so a person changes a number in the inspector and its bar and label follow`
  return [{ category: 'editability', code: 'fixed_data', severity: 'warn', message }]
}

/** Logos and pictures that are drawn larger than their source allows. */
export function checkMediaResolution({
  item,
  width,
  drawn,
  scale,
  covered,
}: MediaDrawRecord): ReviewFinding[] {
  const about = { itemId: item.id, severity: 'warn' } as const
  // A logo of 320 px drawn 320 px wide falls short of the 640 asked for. Returning here keeps the
  // same image from being reported as upscaled too. The pattern needs “logo” at the start of a
  // word, in either case.
  if (item.type === 'image' && /\blogo/i.test(item.label) && width < 2 * drawn) {
    const message = `the logo is a ${width} px raster drawn ${Math.round(drawn)} px wide; use the vector file with svg(), or a raster at least twice the drawn size`
    return [{ ...about, category: 'brand', code: 'raster_logo', message }]
  }
  if (scale <= UPSCALE_SOFT || isBlurred(item)) return []
  const size = `${width} px source drawn ${scale.toFixed(2)}× its size`
  const upscaled = { ...about, category: 'technical', code: 'upscaled' }
  // Both conditions are needed to fail. A picture that fills the frame at 1.2 times its size, or a
  // small one at 1.5, falls through to the warning below.
  if (covered >= MAIN_PICTURE_COVER && scale > FOOTAGE_UPSCALE_MAX) {
    const most = `${FOOTAGE_UPSCALE_MAX}×`
    const message = `the main picture is a ${size}, visibly soft. Keep footage at ${most} or less: use a larger source, or fit it at ${most} over a blurred copy that covers the frame (sharp-over-blur), and cap punch-ins by what the source allows`
    return [{ ...upscaled, severity: 'fail', message }]
  }
  return [{ ...upscaled, message: `a ${size} looks soft; use a larger source or draw it smaller` }]
}

/** What the timeline draws of files whose size is known, at the largest scale that they are keyed to. */
export function mediaDraws(view: ReviewTimeline): MediaDrawRecord[] {
  const keyframesById = new Map(view.keyframes.map((container) => [container.itemId, container]))
  return view.items.flatMap((item): MediaDrawRecord[] => {
    const { type, sourceWidth: width, hidden, from } = item
    const isRaster = type === 'video' || (type === 'image' && !/\.svg$/i.test(item.label))
    // A width that is missing or 0 ends here, which also keeps the division by it below sound.
    if (!isRaster || !width || hidden) return []
    // The cover is measured at the first frame of the item; movement after that does not change
    // it.
    const box = layerBoxAt(item, from, view)
    const covered = overlapArea(box, canvasEdges(view)) / (view.width * view.height)
    const { width: resting = box.width, layerScale = 1 } = item.transform ?? {}
    // The larger of the resting scale and the largest keyed one counts. At 320 px with a
    // layerScale of 1.5 and no keys this is 320 × max(1.5, 0) = 480 px.
    const drawn = resting * Math.max(layerScale, maxKeyedScale(keyframesById.get(item.id)))
    return [{ item, width, drawn, scale: drawn / width, covered }]
  })
}

/** The largest scale that a layer's keys reach; 0 without any. */
function maxKeyedScale(keyframes: ItemKeyframes | undefined): number {
  const { properties = [], vectorProperties = [] } = keyframes ?? {}
  // The size of a negative scale is what counts, hence the absolute value; a value that is no
  // number adds 0.
  const scales = properties
    .filter(({ property }) => property === 'layerScale')
    .flatMap((lane) => lane.keyframes.map(({ value }) => (typeof value === 'number' ? Math.abs(value) : 0)))
  // This lane is keyed in percent for each axis, so { x: 150, y: 100 } gives 1.5, the larger of
  // the two.
  const pairs = vectorProperties
    .filter(({ property }) => property === 'scale')
    .flatMap((lane) =>
      lane.keyframes.map(({ value }) => Math.max(Math.abs(value.x), Math.abs(value.y)) / 100),
    )
  // Without the leading 0, a layer that has no keys would give -Infinity.
  return Math.max(0, ...scales, ...pairs)
}

/** Such as the soft copy behind a sharp picture. */
function isBlurred({ effects = [] }: TimelineItem): boolean {
  // An effect without an enabled field counts as switched on.
  return effects.some(({ enabled, effect }) => enabled !== false && /blur/i.test(effect.gpuEffectType))
}

function labOfText(text: string): Lab | null {
  const color = parseHexColor(text)
  // Alpha is dropped, so a see-through colour is judged as if it were opaque.
  return color && labOf([color[0], color[1], color[2]])
}

function isColourful([, a, b]: Lab): boolean {
  // The distance from the grey axis of Lab, where a and b are both 0.
  return Math.hypot(a, b) >= BRAND_CHROMA_MIN
}

function hueOf([, a, b]: Lab): number {
  // Degrees from -180 to 180, so two close hues can stand at opposite ends of the range.
  return (Math.atan2(b, a) * 180) / Math.PI
}

function hueDistance(first: number, second: number): number {
  // Takes the shorter way round the circle: 170 and -170 are 340 apart by subtraction, but 20 as
  // hues.
  const apart = Math.abs(first - second) % 360
  return Math.min(apart, 360 - apart)
}
