/**
 * Collects the library scripts that a scene needs, as a map from file path to text. Both the three
 * add-ons and GSAP go through the same walk, which starts at the named files and follows their
 * relative imports. They differ in where the text comes from: add-ons from the studio's own
 * packages, GSAP from a reader that the caller passes in.
 */
type ReadModule = (path: string) => Promise<string | undefined>

const ADDON_FOLDER = '../../../node_modules/three/examples/jsm/'
/**
 * Gives a loader for each path, so an add-on's text is fetched only when a scene asks for it.
 */
const addonTexts = import.meta.glob<string>(
  [
    '../../../node_modules/three/examples/jsm/**/*.js',
    '!**/jsm/{inspector,offscreen,physics,transpiler,tsl,webxr}/**',
    '!**/jsm/libs/{basis,draco}/**',
  ],
  { query: '?raw', import: 'default' },
)
const NAMED_ADDON = /\bthree\/addons\/([\w./-]+\.js)\b/g
/**
 * Matches paths that start with ./ or ../ only; a bare import such as three is not followed.
 */
const RELATIVE_IMPORT = /\b(?:from|import)\s*\(?\s*['"](\.{1,2}\/[^'"]+)['"]/g
const OTHER_RENDERER = /\bfrom\s*['"]three\/(?:webgpu|tsl)['"]/

/** The add-ons of three that the scripts name, with what these import. */
export async function threeAddonFiles(scripts: readonly string[]): Promise<Record<string, string>> {
  const named = scripts.flatMap((script) => [...script.matchAll(NAMED_ADDON)].map(([, path = '']) => path))
  const texts = await readModules(named, async (path) => {
    const text = await addonTexts[ADDON_FOLDER + path]?.()
    // Returning undefined makes readModules refuse an add-on written for the other renderer just
    // like an unknown one.
    return text && OTHER_RENDERER.test(text) ? undefined : text
  })
  return under('three-addons', texts)
}

/** GSAP may not come with the studio; a person who has it puts its package into the project's folder. */
export async function gsapFiles(
  libraries: readonly string[],
  readPackageFile: ReadModule,
): Promise<Record<string, string>> {
  // Cuts the five characters of gsap/ off, so gsap/Flip is read from Flip.js.
  const entries = libraries.map((library) => (library === 'gsap' ? 'index.js' : `${library.slice(5)}.js`))
  // Asked first, so that a missing package gives this advice and not the general message of
  // readModules.
  if ((await readPackageFile('index.js')) === undefined) {
    throw new Error(
      'GSAP does not come with the studio. Put its npm package into the project folder as node_modules/gsap, or write the scene with animejs.',
    )
  }
  return {
    'gsap.js': "export * from './gsap/index.js'\nexport { default } from './gsap/index.js'\n",
    ...under('gsap', await readModules(entries, readPackageFile)),
  }
}

/** With all that they import from beside them. */
async function readModules(entries: readonly string[], read: ReadModule): Promise<Map<string, string>> {
  const texts = new Map<string, string>()
  const wanted = [...entries]
  // The loop also reaches paths that are pushed while it runs. Skipping those already read ends it
  // when two files import each other.
  for (const path of wanted) {
    if (texts.has(path)) continue
    const text = await read(path)
    if (text === undefined) throw new Error(`The script library has no ${path} that scenes can load.`)
    texts.set(path, text)
    for (const [, specifier = ''] of text.matchAll(RELATIVE_IMPORT)) {
      // Resolves against the importing file: ../c.js named in a/b.js gives c.js.
      wanted.push(new URL(specifier, `file:///${path}`).pathname.slice(1))
    }
  }
  return texts
}

function under(folder: string, texts: ReadonlyMap<string, string>): Record<string, string> {
  return Object.fromEntries(Array.from(texts, ([path, text]) => [`${folder}/${path}`, text]))
}
