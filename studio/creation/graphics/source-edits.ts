/*
 * Applies a list of find-and-replace edits to the texts of an HTML scene, in order, on a copy. If
 * an edit fails, it throws and the caller's source stays as it was. The result is parsed again as
 * a whole, so edits can't leave a source that the schema refuses.
 */
import {
  type GraphicScene,
  type GraphicSource,
  type GraphicSourceEdits,
  graphicSourceEditsSchema,
  graphicSourceFileSchema,
} from '@quobrix/agent-core/graphics/records'
import { parseSource } from './parse-source'

/** Replaces excerpts that stand exactly once; each edit sees what the ones before it left. */
export function applyGraphicSourceEdits(source: GraphicSource, edits: GraphicSourceEdits): GraphicSource {
  if (source.kind !== 'html') throw new Error('Targeted source edits require an HTML graphic.')
  const edited: GraphicScene = { ...source }
  for (const { field, module = '', find, replace } of graphicSourceEditsSchema.parse(edits)) {
    const text = field === 'module' ? edited.modules?.[module] : edited[field]
    if (text === undefined) throw new Error('The requested source module does not exist.')
    const at = text.indexOf(find)
    // Searching from `at + 1` rather than past the match also catches overlapping repeats, such as
    // "aa" in "aaa".
    if (at < 0 || text.indexOf(find, at + 1) >= 0) {
      throw new Error(
        `The ${field} edit must match exactly once. Read the current graphic and use a unique source excerpt.`,
      )
    }
    // Joined by hand because String.replace would interpret "$&" and the like in the replacement.
    const next = text.slice(0, at) + replace + text.slice(at + find.length)
    // The copy of the scene is shallow, so the modules get a new object instead of a change in the
    // shared one.
    if (field === 'module') edited.modules = { ...edited.modules, [module]: next }
    else edited[field] = next
  }
  return parseSource(graphicSourceFileSchema, edited)
}
