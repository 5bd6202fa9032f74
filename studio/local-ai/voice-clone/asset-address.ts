/** Built pages keep their place under the studio's folder, built scripts don't. */
const FOLDER = import.meta.env.DEV
  ? import.meta.url
  : new URL(`${import.meta.env.BASE_URL}local-ai/voice-clone/`, location.href)

/** The address of a page of this folder, from a page or a worker. */
export function resolveBrowserAssetUrl(path: string): string {
  return new URL(path, FOLDER).href
}
