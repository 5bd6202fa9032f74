/**
 * Gathers what an import could not take over and reports it as fixed sentences with the names of
 * the layers concerned. Findings go in one by one through `add`, which merges those whose finished
 * sentence is the same. `list` then gives them as plain data, and `leftOutNotes` turns that data
 * into lines of text with long name lists cut short.
 */
const NOTES = {
  masks: 'layer masks are not applied',
  clipping: 'clipping masks are not applied',
  zip: 'ZIP-compressed layers were left out',
  damaged: 'damaged layers were left out',
  blendMode: 'the blend mode {{key}} reads as normal',
  groupBlendMode: 'blend modes of groups are not applied',
  groupAsOne: 'groups are drawn layer by layer, not as one',
  linearLight: 'blend modes and opacity look different, as the project blends in linear light',
  adjustment: 'adjustment layers were left out',
  fill: 'fill layers without pixels were left out',
  fillOpacity: 'fill opacity is not applied',
  effects: 'layer effects are not applied',
  artboard: 'artboard backgrounds were left out',
  picture: 'the flattened picture was drawn from the layers',
  linkedFiles: 'pictures in other files are missing',
  lottiePictures: 'pictures in other files are missing, which a .lottie archive would hold',
  expressions: 'the expressions of the animation are not played',
  lottieMedia: 'sounds and films inside the animation are not played',
  lottieFonts: 'texts that came without their letters are shown in another font',
  modelLights: 'the lights in the model are ignored; light layers light it',
  modelExtensions: 'what the model asks for by these extensions is not drawn',
  mergedPaths: 'paths that cut others are not cut',
}

export type LeftOutPart = keyof typeof NOTES

/** What the editor did not take over from a file, and the names of the layers that it fell on. */
export interface LeftOut {
  part: LeftOutPart
  note: string
  layers: string[]
}

const MOST_NAMES = 12

export class LeftOutNotes {
  /**
   * Keyed by the finished sentence and not by the part, so two unknown blend modes stay two
   * entries. The set drops repeated layer names.
   */
  private readonly found = new Map<string, { part: LeftOutPart; layers: Set<string> }>()

  /** `key` is the blend mode's own name in the file. */
  add(part: LeftOutPart, layerName?: string, key = ''): void {
    const note = NOTES[part].replace('{{key}}', key)
    const { layers } = this.found.get(note) ?? { layers: new Set<string>() }
    // Without a name the note stands alone; an empty name still counts and shows as an ellipsis.
    if (layerName !== undefined) layers.add(layerName || '…')
    // Setting a key that a `Map` already holds keeps its place, so notes stay in the order first
    // found.
    this.found.set(note, { part, layers })
  }

  list(): LeftOut[] {
    return [...this.found].map(([note, { part, layers }]) => ({ part, note, layers: [...layers] }))
  }
}

/** A line for each, as agents and logs read it. */
export function leftOutNotes(leftOut: readonly LeftOut[]): string[] {
  return leftOut.map(({ note, layers }) => (layers.length > 0 ? `${note}: ${listLayerNames(layers)}` : note))
}

export function listLayerNames(layers: readonly string[]): string {
  // With 14 names, 12 are written out and ` (+2)` follows.
  const more = layers.length - MOST_NAMES
  return layers.slice(0, MOST_NAMES).join(', ') + (more > 0 ? ` (+${more})` : '')
}
