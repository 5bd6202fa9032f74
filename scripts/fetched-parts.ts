import type { Plugin } from 'vite'

/**
 * A browser remembers a module that it could not fetch and never asks for it again, so one lost connection would cost
 * a part of the studio until the page is reloaded. What `import()` needs is fetched first; the browser's cache keeps it.
 */
export function fetchedParts(): Plugin {
  return {
    name: 'fetched-parts',
    apply: 'build',
    transform: {
      filter: { id: /vite\/preload-helper/ },
      handler(code) {
        const helper = 'export const __vitePreload'
        if (!code.includes(helper)) this.error('The helper that imports parts has changed')
        return { code: `${code.replace(helper, 'const importPart')}\n${FETCH_FIRST}`, map: null }
      },
    },
  }
}

/** Takes the place of the build's own helper, which gets the files that the part needs beside its own. */
const FETCH_FIRST = `
const arrived = new Set([import.meta.url])
async function fetchPart(url) {
  if (arrived.has(url)) return
  const response = await fetch(url)
  if (!response.ok) throw new Error(url + ' could not be fetched')
  await response.arrayBuffer()
  arrived.add(url)
}
export const __vitePreload = async (load, files = [], importerUrl) => {
  const own = /import\\(["'\`]([^"'\`]+)/.exec(load)?.[1]
  const urls = files.map((file) => new URL(assetsURL(file, importerUrl), import.meta.url).href)
  if (own) urls.push(new URL(own, import.meta.url).href)
  await Promise.all(urls.map(fetchPart))
  return importPart(load, files, importerUrl)
}
`
