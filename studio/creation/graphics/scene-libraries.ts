/*
 * Collects the JavaScript files that a scene needs for the libraries it names, and returns them as
 * in-memory assets. Bundled libraries come from a table of loaders. Any other wanted name is
 * treated as part of gsap and read from the project's own node_modules, while three also brings
 * add-ons chosen from the scene's scripts. The texts gather in one record keyed by file name, so a
 * later source replaces an earlier one of the same name, and names that the scene's resources
 * already bring are left out at the end.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { SceneAsset } from '@/storage/workspace/scene-revisions'

type LoadFiles = () => Promise<Record<string, string>>

/** Scripts that a scene may name as a library, as the texts of its resources. */
const LIBRARY_FILES = new Map<string, LoadFiles>([
  [
    'three',
    async () => {
      const [main, core] = await Promise.all([
        import('../../../node_modules/three/build/three.module.min.js?raw'),
        import('../../../node_modules/three/build/three.core.min.js?raw'),
      ])
      return { 'three.js': main.default, 'three.core.min.js': core.default }
    },
  ],
  [
    'animejs',
    async () => {
      const text = await import('../../../node_modules/animejs/dist/bundles/anime.esm.min.js?raw')
      return { 'animejs.js': text.default }
    },
  ],
  [
    'html-to-image',
    async () => {
      const text = await import('../../../node_modules/html-to-image/dist/html-to-image.js?raw')
      return { 'html-to-image.js': asModule(text.default, HTML_TO_IMAGE_EXPORTS) }
    },
  ],
])
/**
 * Read inside a loader, which runs after the module has been evaluated, so it may stand below the
 * table that uses it.
 */
const HTML_TO_IMAGE_EXPORTS = [
  ...['toSvg', 'toCanvas', 'toPixelData', 'toPng', 'toJpeg', 'toBlob', 'getFontEmbedCSS'],
]

type LibraryScene = Pick<GraphicScene, 'html' | 'javascript' | 'libraries' | 'modules' | 'resources'>

/** The files of the scene's libraries; fails on one that isn't there. What its resources bring stays theirs. */
export async function sceneLibraryFiles(
  { html, javascript, libraries = [], modules = {}, resources = [] }: LibraryScene,
  readProjectFile: (path: string) => Promise<string | undefined>,
): Promise<SceneAsset[]> {
  const brought = new Set(resources.map(({ name }) => name))
  // With a resource called "three.js", the library "three" is not loaded from the bundle.
  const wanted = libraries.filter((library) => !brought.has(`${library}.js`))
  const texts: Record<string, string> = {}
  // A library without a loader yields undefined here, which Object.assign ignores.
  for (const library of wanted) Object.assign(texts, await LIBRARY_FILES.get(library)?.())
  const gsap = wanted.filter((library) => !LIBRARY_FILES.has(library))
  // Asks `libraries` rather than `wanted`, so add-ons are still gathered when the scene brings its
  // own three.js.
  if (libraries.includes('three') || gsap.length > 0) {
    const { gsapFiles, threeAddonFiles } = await import('./library-modules')
    if (libraries.includes('three')) {
      Object.assign(texts, await threeAddonFiles([html, javascript, ...Object.values(modules)]))
    }
    if (gsap.length > 0) {
      Object.assign(texts, await gsapFiles(gsap, (path) => readProjectFile(`node_modules/gsap/${path}`)))
    }
  }
  return Object.entries(texts).flatMap(([name, text]) =>
    brought.has(name) ? [] : [{ name, mimeType: 'text/javascript', bytes: new TextEncoder().encode(text) }],
  )
}

/** A script that hands its functions to a CommonJS `exports`, as a module with these names. */
function asModule(script: string, names: readonly string[]): string {
  // The script fills a local `exports`, and the last line re-exports the listed names from it; a
  // name the script doesn't set is exported as undefined.
  return `const exports = {}, module = { exports }\n${script}\nexport const { ${names.join(', ')} } = exports\n`
}
