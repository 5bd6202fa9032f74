import { recordsIn } from '@/document/load/stored-timelines'
import type { Fields } from '@/document/values/stored-fields'
import { type LeftOut, LeftOutNotes } from './left-out'

/** All that most players know of expressions; anything else could run on for ever. */
const LOOP_EXPRESSION =
  /^(?:var \$bm_rt;)?\s*\$bm_rt = loop(?:In|Out)(?:Duration)?\((?:(["'])(?:cycle|pingpong|offset|continue)\1(?:, ?\d+)?)?\);?$/
const LONGEST_LOOP_EXPRESSION = 100
const PICTURE_LAYER = 2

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
  for (const layer of layers) if (hasUnplayed(layer)) notes.add('expressions', String(layer.nm ?? ''))
  return notes.list()
}

export function isLoopExpression(text: string): boolean {
  return text.length <= LONGEST_LOOP_EXPRESSION && LOOP_EXPRESSION.test(text.trim())
}

function hasUnplayed(node: object): boolean {
  return Object.entries(node).some(([key, value]) =>
    typeof value === 'string'
      ? key === 'x' && !isLoopExpression(value)
      : typeof value === 'object' && value !== null && hasUnplayed(value),
  )
}
