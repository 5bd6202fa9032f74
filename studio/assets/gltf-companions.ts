import { isSameName } from '@/base/names'
import { parseModelJson } from './glb'
import { readObjectList } from './json-fields'
import { resolveModelUri } from './model-uri'

/** By the address that the description names each file with. */
export type GltfCompanions = Map<string, File>

const LARGEST_DESCRIPTION = 16 * 1024 * 1024

/** Finds the files that each picked `.gltf` names among the others; those are no imports of their own. */
export async function collectGltfCompanions<Entry>(
  entries: readonly Entry[],
  fileOf: (entry: Entry) => File | Promise<File>,
): Promise<{ primary: Entry[]; companions: Map<Entry, GltfCompanions> }> {
  const picked = await Promise.all(entries.map(async (entry) => ({ entry, file: await fileOf(entry) })))
  const companions = new Map<Entry, GltfCompanions>()
  const used = new Set<Entry>()
  for (const { entry, file } of picked) {
    if (!/\.gltf$/i.test(file.name) || file.size > LARGEST_DESCRIPTION) continue
    const own: GltfCompanions = new Map()
    companions.set(entry, own)
    for (const { uri, name } of namedFiles(new Uint8Array(await file.arrayBuffer()))) {
      const found =
        picked.find((other) => other.file.name === name) ??
        picked.find((other) => isSameName(other.file.name, name))
      if (!found || found.entry === entry) continue
      own.set(uri, found.file)
      used.add(found.entry)
    }
  }
  return { primary: entries.filter((entry) => !used.has(entry) || companions.has(entry)), companions }
}

/** None of a description that can't be read: the import itself tells why. */
function namedFiles(description: Uint8Array): { uri: string; name: string }[] {
  try {
    const doc = parseModelJson(description)
    const holders = [...readObjectList(doc, 'buffers', 'buffers'), ...readObjectList(doc, 'images', 'images')]
    return holders.flatMap(({ uri }) => (typeof uri === 'string' ? nameFile(uri) : []))
  } catch {
    return []
  }
}

function nameFile(uri: string): { uri: string; name: string }[] {
  try {
    const target = resolveModelUri(uri)
    return target.kind === 'relative' ? [{ uri, name: target.path.replace(/.*\//s, '') }] : []
  } catch {
    return []
  }
}
