import type { GraphicControl } from '@quobrix/agent-core/graphics/controls'
import type { GraphicItem } from '@/document/records'
import type { SceneAsset } from '@/storage/workspace/scene-revisions'
import { graphicPorts } from './ports'
import { type GraphicPart, readGraphicParts } from './scene-parts'

export interface SceneBeat {
  id: string
  title?: string
  /** Of the scene. */
  frame: number
}

/** What the scene of a clip lets a person change. */
export async function graphicSceneParts({ scene }: Pick<GraphicItem, 'scene'>): Promise<{
  parts: GraphicPart[]
  controls: GraphicControl[]
  beats: SceneBeat[]
}> {
  const { source } = await graphicPorts.readScene(scene)
  return {
    parts: readGraphicParts(source.html),
    controls: source.controls,
    beats: (source.storyboard ?? []).map(({ id, title, frame }) => ({ id, title, frame })),
  }
}

/** Scripts that a scene may name as a library, as the texts of its resources. */
export const graphicLibraryModules: Readonly<Record<string, () => Promise<Record<string, string>>>> = {
  async three() {
    const [main, core] = await Promise.all([
      import('../../../node_modules/three/build/three.module.min.js?raw'),
      import('../../../node_modules/three/build/three.core.min.js?raw'),
    ])
    return { 'three.js': main.default, 'three.core.min.js': core.default }
  },
  async animejs() {
    const text = await import('../../../node_modules/animejs/dist/bundles/anime.esm.min.js?raw')
    return { 'anime.js': text.default }
  },
  async 'html-to-image'() {
    const text = await import('../../../node_modules/html-to-image/dist/html-to-image.js?raw')
    return { 'html-to-image.js': text.default }
  },
}

/** The files of these libraries; fails on one that isn't there, and on two texts under one name. */
export async function sceneLibraryFiles(libraries: readonly string[]): Promise<SceneAsset[]> {
  const texts = new Map<string, string>()
  for (const library of libraries) {
    const load = graphicLibraryModules[library]
    if (!load) throw new Error(`The script library ${library} is not available.`)
    for (const [name, text] of Object.entries(await load())) {
      if ((texts.get(name) ?? text) !== text) throw new Error(`Two script libraries hold ${name}.`)
      texts.set(name, text)
    }
  }
  return Array.from(texts, ([name, text]) => ({
    ...{ name, mimeType: 'text/javascript' },
    bytes: new TextEncoder().encode(text),
  }))
}
