/*
 * Opens a player for one Lottie layer, with the layer's texts and colours already written into the
 * animation's JSON. The parsed animation is loaded only when an animation id, texts or colours
 * call for it; it is then changed in place, texts before colours, and handed over as a string.
 * Theme and slot values go to the player beside it. The caller gets the player once it reports
 * ready.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { hexToRgbUnit, parseHexColor } from '@/base/color'
import { lookUp } from '@/base/known-entries'
import { recordsIn } from '@/document/load/stored-timelines'
import type { LottieItem } from '@/document/records'
import type { Fields } from '@/document/values/stored-fields'
import {
  type LottieRenderer,
  type LottieRendererOptions,
  loadLottieAnimation,
  loadLottieTheme,
  openLottieRenderer,
} from '@/media/frames/lottie-renderer'
import { enumerateLottieColorSlots, setLottieSlotColor } from './lottie-colors'
import { lottiePictureSize } from './lottie-picture'

const TEXT_LAYER = 5
const SLOT_PREFIX = 's:'

/** A player for the animation as the layer has it. */
export async function openLottieLayer(item: LottieItem, src: string): Promise<LottieRenderer> {
  const { width, height } = lottiePictureSize(item)
  const canvas = new OffscreenCanvas(width, height)
  const renderer = openLottieRenderer({ canvas, src, ...(await prepareLottieData(src, item)) })
  await renderer.ready
  return renderer
}

/** Words and colours stand in the animation itself, what else a layer changes is for its player. */
async function prepareLottieData(
  src: string,
  item: LottieItem,
): Promise<Pick<LottieRendererOptions, 'data' | 'themeData' | 'slots'>> {
  const { animationId, themeId, textOverrides, colorOverrides, slotOverrides } = item
  // An empty overrides object is truthy and still loads the data; with none of the three, the
  // player gets only `src`.
  const needsData = animationId || textOverrides || colorOverrides
  const [animation, theme] = await Promise.all([
    needsData ? loadLottieAnimation(src, animationId) : null,
    themeId ? loadLottieTheme(src, themeId) : null,
  ])
  if (animation && textOverrides) applyLottieTextOverrides(animation, textOverrides)
  if (animation && colorOverrides) applyColors(animation, colorOverrides)
  return {
    ...(animation && { data: JSON.stringify(animation) }),
    ...(theme !== null && { themeData: theme }),
    ...(slotOverrides && { slots: slotOverrides }),
  }
}

/** Changes the animation in place; true when it has any of the texts. */
export function applyLottieTextOverrides(
  animation: Fields,
  overrides: Readonly<Record<string, string>>,
): boolean {
  const layers = Array.isArray(animation.layers) ? animation.layers : []
  const slots = isRecord(animation.slots) ? animation.slots : {}
  // Stays index for index with `layers`, null where a layer has no text, because a key such as '2'
  // counts all layers and not just those with text.
  const documents = layers.map((layer) =>
    isRecord(layer) && layer.ty === TEXT_LAYER && isRecord(layer.t) && isRecord(layer.t.d) ? layer.t.d : null,
  )
  const changed: Fields[] = []
  const write = (document: unknown, text: string) => {
    if (isRecord(document)) changed.push(...writeText(document, text))
  }
  for (const [key, text] of Object.entries(overrides)) {
    if (key.startsWith(SLOT_PREFIX)) {
      const slotId = key.slice(SLOT_PREFIX.length)
      // An id such as 'constructor' would otherwise find an inherited member.
      const slot = Object.hasOwn(slots, slotId) ? slots[slotId] : null
      if (isRecord(slot)) write(slot.p, text)
      for (const document of documents) if (document?.sid === slotId) write(document, text)
    } else {
      // A key that is no index, such as 'length', becomes NaN and finds nothing. A document with a
      // `sid` is passed over here; it changes only through its 's:' key.
      const document = documents[Number(key)]
      if (document?.sid === undefined) write(document, text)
    }
  }
  // Has to follow the writes, as it tests the new texts held in the changed styles.
  if (changed.some((style) => lacksLetters(animation, style))) delete animation.chars
  return changed.length > 0
}

/** Of a file that lists its letters the player draws no others; without the list it draws all. */
function lacksLetters({ chars, fonts }: Fields, { f: name, t: text }: Fields): boolean {
  const font = recordsIn<Fields>(isRecord(fonts) && fonts.list).find(({ fName }) => fName === name)
  const listed = recordsIn<Fields>(chars)
    .filter(({ fFamily, style }) => fFamily === font?.fFamily && style === font?.fStyle)
    .map(({ ch }) => ch)
  // Spreading goes by code point, so a surrogate pair is looked up as one letter. Whitespace needs
  // no entry.
  return [...String(text)].some((letter) => letter.trim() && !listed.includes(letter))
}

/** For all its keys, whose styles it returns. */
function writeText({ k: keys }: Fields, text: string): Fields[] {
  const styles = (Array.isArray(keys) ? keys : []).map((key) => isRecord(key) && key.s).filter(isRecord)
  // A text that changes over time in the file thus shows the one new text throughout.
  for (const style of styles) style.t = text
  return styles
}

/** By the numbers of the colours in the file, or by the names of its slots. */
function applyColors(animation: Fields, overrides: Readonly<Record<string, string>>): void {
  // A colour that does not parse drops out here, and the file's own stays.
  const left = new Map(Object.entries(overrides).filter(([, color]) => parseHexColor(color)))
  const paintOf = (slotId: string) => hexToRgbUnit(lookUp(left, slotId), [0, 0, 0])
  // Numbered colours are struck off as they are written, so only what is left is tried as a slot
  // name below.
  enumerateLottieColorSlots(animation, (target, slotId) => {
    if (!left.has(slotId)) return
    target.write(paintOf(slotId))
    left.delete(slotId)
  })
  for (const slotId of left.keys()) setLottieSlotColor(animation, slotId, paintOf(slotId))
}
