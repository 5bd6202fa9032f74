import interLatin from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { SceneAsset } from '@/storage/workspace/scene-revisions'

type SceneFont = GraphicScene['fonts'][number]

/** One file has every weight of Hubot Sans: the rules of the scene pick theirs. */
const FILES: Readonly<Record<SceneFont, string>> = {
  inter: interLatin,
  'hubot-regular': '/fonts/hubot-sans/HubotSans-latin.woff2',
  'hubot-black': '/fonts/hubot-sans/HubotSans-latin.woff2',
  'junicode-regular': '/fonts/junicode/Junicode-Regular.woff2',
}

/** The files of the fonts that come with the studio, under the names by which scenes ask for them. */
export async function readSceneFonts(fonts: readonly SceneFont[]): Promise<SceneAsset[]> {
  return Promise.all(
    fonts.map(async (font) => {
      const response = await fetch(FILES[font])
      if (!response.ok) throw new Error('The requested bundled graphic font is unavailable.')
      const bytes = new Uint8Array(await response.arrayBuffer())
      return { name: `${font}.woff2`, mimeType: 'font/woff2', bytes }
    }),
  )
}
