import { recordsIn } from '@/document/load/stored-timelines'
import type { Fields } from '@/document/values/stored-fields'
import { type LeftOut, LeftOutNotes } from './left-out'

/** All that most players know of expressions; anything else could run on for ever. */
const LOOP_EXPRESSION =
  /^(?:var \$bm_rt;)?\s*\$bm_rt = loop(?:In|Out)(?:Duration)?\((?:(["'])(?:cycle|pingpong|offset|continue)\1(?:, ?\d+)?)?\);?$/
const LONGEST_LOOP_EXPRESSION = 100
const PICTURE_LAYER = 2
const TEXT_LAYER = 5
/** Layers with a sound or a film of their own, which is no part of the picture. */
export const LOTTIE_MEDIA_LAYERS: ReadonlySet<unknown> = new Set([6, 9])
/** Wipes, levels, warps and the like, which the player passes over. */
const LOST_EFFECTS: ReadonlySet<unknown> = new Set([24, 26, 27, 28, 30, 31, 32, 33, 34])
/** From here on a path takes away from those before it; the player only adds them up. */
const SUBTRACTING_MERGE = 3

/** What of an animation the player leaves out, with the names of the layers and pictures. */
export function lottieLosses(animation: Fields): LeftOut[] {
  const notes = new LeftOutNotes()
  const assets = recordsIn<Fields>(animation.assets)
  const layers = [animation, ...assets].flatMap((holder) => recordsIn<Fields>(holder.layers))
  const shown = new Set(layers.flatMap(({ ty, refId }) => (ty === PICTURE_LAYER ? [refId] : [])))
  for (const { id, p: file } of assets) {
    if (shown.has(id) && typeof file === 'string' && !file.startsWith('data:'))
      notes.add('lottiePictures', file)
  }
  const hasLetters = recordsIn(animation.chars).length > 0
  for (const layer of layers) {
    const name = String(layer.nm ?? '')
    if (layer.ty === TEXT_LAYER && !hasLetters) notes.add('lottieFonts', name)
    const isLost = ({ ty, en }: Fields) => LOST_EFFECTS.has(ty) && en !== 0
    if (recordsIn(layer.sy).length > 0 || recordsIn<Fields>(layer.ef).some(isLost)) notes.add('effects', name)
    if (LOTTIE_MEDIA_LAYERS.has(layer.ty)) notes.add('lottieMedia', name)
    if (holds(layer, ({ x }) => typeof x === 'string' && !isLoopExpression(x))) notes.add('expressions', name)
    if (holds(layer, ({ ty, mm }) => ty === 'mm' && Number(mm) >= SUBTRACTING_MERGE)) {
      notes.add('mergedPaths', name)
    }
  }
  return notes.list()
}

export function isLoopExpression(text: string): boolean {
  return text.length <= LONGEST_LOOP_EXPRESSION && LOOP_EXPRESSION.test(text.trim())
}

function holds(node: Fields, isLost: (node: Fields) => boolean): boolean {
  return (
    isLost(node) ||
    Object.values(node).some(
      (value) => typeof value === 'object' && value !== null && holds(value as Fields, isLost),
    )
  )
}
