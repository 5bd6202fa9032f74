/*
 * Checks how scripts and files are prepared for a graphic session: first the rewriting of import
 * paths on single snippets, then the whole input built from a scene and its files. Both rest on
 * the same base address, so the expected values are composed from it.
 */
import { init } from 'es-module-lexer'
import { beforeAll, expect, it } from 'vitest'
import { makeScene } from '@/storage/workspace/scene-fixture'
import { SCENE_BASE_URL } from './scene-address'
import { buildGraphicSessionInput, rewriteModuleImports } from './session-input'

// The rewriting calls the lexer synchronously, so its WebAssembly has to be ready before the first
// case.
beforeAll(() => init)

// Paths resolve against the script's own place: "./a.js" in "modules/fx/b.js" becomes
// "modules/fx/a.js" under the base. Bare names and computed or template specifiers stay untouched,
// and so does source that can't be parsed.
it.each([
  ["import a from './a.js'", 'modules/fx/b.js', `import a from '${SCENE_BASE_URL}modules/fx/a.js'`],
  ["const a = import('./a.js')", 'modules/fx/b.js', `const a = import("${SCENE_BASE_URL}modules/fx/a.js")`],
  ["export * from '/assets/a.js'", '', `export * from '${SCENE_BASE_URL}assets/a.js'`],
  ['new URL("x", import.meta.url)', 'assets/a.js', `new URL("x", "${SCENE_BASE_URL}assets/a.js")`],
  ["import * as THREE from 'three'", '', "import * as THREE from 'three'"],
  ['import(name); import(`./a.js`)', '', 'import(name); import(`./a.js`)'],
  ["import { './a.js", '', "import { './a.js"],
])('%s of %s', (source, path, rewritten) => {
  expect(rewriteModuleImports(source, path)).toBe(rewritten)
})

it('maps what scripts may import to the files that the scene carries', async () => {
  const file = (name: string, mimeType: string, text: string) => ({
    name,
    mimeType,
    bytes: new TextEncoder().encode(text),
  })
  const scene = makeScene({
    html: '  <!DOCTYPE html><p>',
    libraries: ['gsap', 'gsap/Flip'],
    modules: { 'fx/glow.js': 'export {}' },
  })
  const { imports, urls, resources, document } = await buildGraphicSessionInput(scene, [
    file('gsap.js', 'text/javascript', ''),
    file('three-addons/Orbit.js', 'text/javascript', "import '../three.js'"),
    file('_quobrix/urls.json', 'application/json', '{"https://a.example/b.png":"b.png"}'),
  ])
  // An asset script is reachable by its absolute address, an add-on also by its three/addons name,
  // and a module by both its bare name and its address.
  expect(imports).toEqual({
    [`${SCENE_BASE_URL}assets/gsap.js`]: 'gsap.js',
    [`${SCENE_BASE_URL}assets/three-addons/Orbit.js`]: 'three-addons/Orbit.js',
    gsap: 'gsap.js',
    'gsap/Flip': 'gsap/Flip.js',
    'three/addons/Orbit.js': 'three-addons/Orbit.js',
    'fx/glow.js': 'modules/fx/glow.js',
    [`${SCENE_BASE_URL}modules/fx/glow.js`]: 'modules/fx/glow.js',
  })
  expect(urls).toEqual({ 'https://a.example/b.png': 'b.png' })
  // The URL manifest is read into `urls` and not carried as a resource.
  expect(resources.map(({ name }) => name)).toEqual([
    ...['gsap.js', 'three-addons/Orbit.js', 'modules/fx/glow.js'],
  ])
  // Leading spaces and the case of the doctype don't matter.
  expect(document).toBe(true)
  expect((await buildGraphicSessionInput(makeScene({ html: '<div>' }), [])).document).toBe(false)
})
