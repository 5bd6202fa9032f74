import type { SessionInput } from '../page-messages'
import { SCENE_BASE_URL } from '../scene-address'

/** Gives the address to load for a reference of the scene, which stays as it is when no file stands behind it. */
export type ResourceResolver = (reference: string, base?: string) => string

const CSS_URL = /url\(\s*(?:"([^"]*)"|'([^']*)'|([^"'()\s][^()]*?))\s*\)/gi
const CSS_IMPORT = /(@import\s+)(?:"([^"]*)"|'([^']*)')/gi

export interface SceneResources {
  resolve: ResourceResolver
  urlOf(name: string): string | undefined
  /** On their way into the page's memory, from where styles have them at once. */
  pictures: readonly Promise<HTMLImageElement>[]
}

/** Serves every file of the scene from memory. */
export function openSceneResources(input: Pick<SessionInput, 'resources' | 'urls'>): SceneResources {
  const files = new Map(input.resources.map((file) => [file.name, file]))
  const urls = new Map<string, string>()
  const pictures: Promise<HTMLImageElement>[] = []
  const urlOf = (name: string): string | undefined => {
    const file = files.get(name)
    const known = urls.get(name)
    if (!file || known) return known
    const { mimeType: type, content } = file
    // A style names its files from where it lies, which its address in memory doesn't tell. Set first: styles may
    // name each other in a circle.
    urls.set(name, 'data:text/css,')
    const served =
      typeof content === 'string'
        ? new Blob(
            [resolveCssUrls(content, (reference) => resolve(reference, `${SCENE_BASE_URL}assets/${name}`))],
            { type },
          )
        : content
    const url = URL.createObjectURL(served)
    urls.set(name, url)
    if (type.startsWith('image/')) {
      const picture = new Image()
      picture.src = url
      const kept = () => picture
      pictures.push(picture.decode().then(kept, kept))
    }
    return url
  }
  const resolve = makeResourceResolver(urlOf, new Map(Object.entries(input.urls)))
  return { resolve, urlOf, pictures }
}

export function makeResourceResolver(
  urlOf: (name: string) => string | undefined,
  urls: ReadonlyMap<string, string>,
): ResourceResolver {
  return (reference, base = SCENE_BASE_URL) => {
    if (reference === '' || /^(blob|data):/i.test(reference)) return reference
    const url = URL.parse(reference, base)
    if (!url) return reference
    const { href, hash } = url
    const plain = hash ? href.slice(0, -hash.length) : href
    const standIn = urls.get(href) ?? urls.get(plain)
    if (standIn !== undefined) return urlOf(standIn) ?? reference
    if (!href.startsWith(SCENE_BASE_URL)) return reference
    const path = decodePath(url.pathname.slice(1))
    const found = (path.startsWith('assets/') && urlOf(path.slice('assets/'.length))) || urlOf(path)
    return found ? found + hash : reference
  }
}

export function resolveCssUrls(css: string, resolve: (reference: string) => string): string {
  const quote = (url: string) => `"${url.replaceAll('"', '%22')}"`
  const named = (...quoted: (string | undefined)[]) => quoted.find((text) => text !== undefined) ?? ''
  return css
    .replace(CSS_URL, (address, double?: string, single?: string, bare?: string) => {
      const reference = named(double, single, bare)
      const url = resolve(reference)
      return url === reference ? address : `url(${quote(url)})`
    })
    .replace(CSS_IMPORT, (rule, keyword: string, double?: string, single?: string) => {
      const reference = named(double, single)
      const url = resolve(reference)
      return url === reference ? rule : keyword + quote(url)
    })
}

function decodePath(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}
