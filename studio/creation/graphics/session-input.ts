/*
 * Turns a scene and its files into the message that a graphic page starts from. Files become
 * resources, scripts get absolute import addresses, and an import map links the names and
 * addresses a script may use to the resource that answers them. The scene's modules join the same
 * resource list under "modules/", after the add-on names have been derived from the files. The
 * motion code travels as source text.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { init, parse } from 'es-module-lexer'
import type { SceneAsset } from '@/storage/workspace/scene-revisions'
import { createGraphicMotion } from './graphic-motion'
import type { SessionInput } from './page-messages'
import { SCENE_BASE_URL } from './scene-address'

/** Not a resource: tells which files stand in for the web addresses that the scene names. */
const URL_MANIFEST = '_quobrix/urls.json'
const SCRIPT_TYPE = 'text/javascript'
const STYLE_TYPE = 'text/css'
const WHOLE_DOCUMENT = /^\s*<(?:!doctype|html)\b/i
/**
 * Accepts a plain quoted string without escapes, so a dynamic import built from an expression or a
 * template is left alone.
 */
const QUOTED_PATH = /^(["'])([^"'\\]*)\1$/

export async function buildGraphicSessionInput(
  scene: GraphicScene,
  files: readonly SceneAsset[],
): Promise<SessionInput> {
  // rewriteModuleImports runs synchronously below and needs the lexer to be loaded.
  await init
  const resources: SessionInput['resources'] = []
  const carry = (name: string, type: string, content: string | Uint8Array) =>
    resources.push({ name, mimeType: type, content: new Blob([content as BlobPart], { type }) })
  const imports: SessionInput['imports'] = {}
  let urls: SessionInput['urls'] = {}
  for (const { name, mimeType, bytes } of files) {
    if (name === URL_MANIFEST) {
      urls = JSON.parse(new TextDecoder().decode(bytes)) as SessionInput['urls']
    } else if (mimeType === SCRIPT_TYPE) {
      const source = rewriteModuleImports(new TextDecoder().decode(bytes), `assets/${name}`)
      carry(name, mimeType, source)
      // Relative imports have been rewritten to such addresses, so the map needs an entry for the
      // address as well as for any bare name.
      imports[`${SCENE_BASE_URL}assets/${name}`] = name
    } else if (mimeType === STYLE_TYPE) {
      // Styles stay text, while the other resources are carried as Blobs.
      resources.push({ name, mimeType, content: new TextDecoder().decode(bytes) })
    } else carry(name, mimeType, bytes)
  }
  // "gsap/Flip" maps to "gsap/Flip.js", whether or not a file of that name is among the resources.
  for (const library of scene.libraries ?? []) imports[library] = `${library}.js`
  for (const { name } of resources) {
    if (name.startsWith('three-addons/')) imports[name.replace('three-addons/', 'three/addons/')] = name
  }
  for (const [name, source] of Object.entries(scene.modules ?? {})) {
    const path = `modules/${name}`
    imports[name] = path
    // The bare name serves imports such as 'fx/glow.js'; the address serves relative ones, which
    // are rewritten to it.
    imports[SCENE_BASE_URL + path] = path
    carry(path, SCRIPT_TYPE, rewriteModuleImports(source, path))
  }
  const { width, height, fps, durationFrames, background, html, css, javascript } = scene
  return {
    width,
    height,
    fps,
    durationFrames,
    background,
    html,
    css,
    javascript: rewriteModuleImports(javascript, ''),
    document: WHOLE_DOCUMENT.test(html),
    resources,
    imports,
    urls,
    motion: String(createGraphicMotion),
  }
}

/** Relative imports become absolute, as scripts in memory have no folder. Await the lexer's `init` first. */
export function rewriteModuleImports(source: string, path: string): string {
  let imports: ReturnType<typeof parse>[0]
  try {
    ;[imports] = parse(source)
  } catch {
    // Source that doesn't parse passes through unchanged, so building the input doesn't fail on
    // it.
    return source
  }
  const own = new URL(path, SCENE_BASE_URL).href
  let rewritten = ''
  let end = 0
  // Copies the untouched text since the last replacement, then the new text. Calls must come in
  // source order without overlap, as `end` moves only forward.
  const replace = (from: number, to: number, text: string) => {
    rewritten += source.slice(end, from) + text
    end = to
  }
  for (const found of imports) {
    const text = source.slice(found.start, found.end)
    if (found.type === 'import-meta') {
      const member = /^\s*\.\s*url\b/.exec(source.slice(found.end))
      // Takes in ".url" too, so the whole `import.meta.url` becomes one string literal; other uses
      // of import.meta are kept.
      if (member) replace(found.start, found.end + member[0].length, JSON.stringify(own))
      continue
    }
    // The lexer's range for a dynamic import includes the quotes and for a static one leaves them
    // out, so only the dynamic replacement adds its own.
    const isDynamic = found.type === 'dynamic'
    const specifier = isDynamic ? QUOTED_PATH.exec(text)?.[2] : text
    // Lets "/", "./" and "../" through; a bare name like "three" is left for the import map.
    if (!specifier || !/^\.{0,2}\//.test(specifier)) continue
    const { href } = new URL(specifier, own)
    replace(found.start, found.end, isDynamic ? JSON.stringify(href) : href)
  }
  return rewritten + source.slice(end)
}
