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
const parts = new Map([[import.meta.url, true]])
async function fetchPart(url) {
  const response = await fetch(url)
  if (!response.ok) throw new Error(url + ' could not be fetched')
  await response.arrayBuffer()
}
async function fetchParts(urls) {
  const wanted = []
  for (const url of urls) {
    if (!parts.has(url)) {
      const part = fetchPart(url)
      parts.set(url, part)
      part.catch(() => parts.delete(url))
      // The editor has hundreds: the page gets its turn in between.
      if (parts.size % 40 === 0) await new Promise((resolve) => setTimeout(resolve))
    }
    wanted.push(parts.get(url))
  }
  await Promise.all(wanted)
}
export const __vitePreload = async (load, files = [], importerUrl) => {
  const own = /import\\(["'\`]([^"'\`]+)/.exec(load)?.[1]
  const urls = files.map((file) => new URL(assetsURL(file, importerUrl), import.meta.url).href)
  if (own) urls.push(new URL(own, import.meta.url).href)
  await fetchParts(urls)
  return importPart(load, files, importerUrl)
}
`
