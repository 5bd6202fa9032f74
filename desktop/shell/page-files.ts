import { PAGE_FILES } from '@quobrix/desktop-bridge/native-storage'
import type { CDPSession } from 'playwright-core'

/** Hands files to the studio's page and back, by the keys under which the page keeps them. */
export interface PageFiles {
  /** A path for each file that the page was given; empty for one that it made itself. */
  pathsOf(key: string): Promise<string[]>
  /** The page's file field of that key holds the file afterwards, and reads it from the disk piece by piece. */
  place(key: string, path: string): Promise<void>
}

export function pageFilesOf(page: Pick<CDPSession, 'send'>): PageFiles {
  const objectIdOf = async (expression: string) => {
    const { result, exceptionDetails } = await page.send('Runtime.evaluate', { expression })
    if (exceptionDetails || !result.objectId) throw new Error('The page no longer has this file.')
    return result.objectId
  }
  return {
    async pathsOf(key) {
      const files = `${PAGE_FILES}.get(${JSON.stringify(key)})`
      const { result } = await page.send('Runtime.evaluate', {
        expression: `${files}?.length ?? 0`,
        returnByValue: true,
      })
      const places = Array.from({ length: Number(result.value) }, (_, at) => `${files}[${at}]`)
      return Promise.all(
        places.map(async (file) => {
          const { path } = await page.send('DOM.getFileInfo', { objectId: await objectIdOf(file) })
          return path
        }),
      )
    },
    async place(key, path) {
      const objectId = await objectIdOf(`${PAGE_FILES}.get(${JSON.stringify(key)})`)
      await page.send('DOM.setFileInputFiles', { files: [path], objectId })
    },
  }
}
