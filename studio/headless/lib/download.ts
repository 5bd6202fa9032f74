/*
 * Runs a render in the page and returns its summary with the download whose address matches the
 * file's link. One listener collects downloads from before the render until the end; an attempt
 * searches that list first and then waits for a new event. When a wait runs out, the link is
 * clicked again, until the attempts are used up or the link is gone.
 */
import type { Download, Page } from '../records'

/** Runs a render that offers its file as a download, and catches that download even if it began before the answer. */
export async function renderToDownload<Summary extends { fileName: string }>(
  page: Page,
  render: () => Promise<Summary>,
  { graceMs = 5000, attempts = 3 }: { graceMs?: number; attempts?: number } = {},
): Promise<{ summary: Summary; download: Download }> {
  const seen: Download[] = []
  const note = (download: Download) => {
    seen.push(download)
  }
  // Must come before `render()`, or a download that begins during the render would go unseen.
  page.on('download', note)
  try {
    const summary = await render()
    const { fileName } = summary
    const url = await page.evaluate((name) => window.quobrix.downloadUrl(name), fileName)
    if (!url) throw new Error(`The render of ${fileName} left no download link`)
    for (let attempt = 1; ; attempt++) {
      const download = await nextDownload(page, seen, url, graceMs)
      if (download) return { summary, download }
      // With 3 attempts there are three waits but only two clicks from here, as the first wait is
      // for the render's own download.
      if (attempt >= attempts) throw new Error(`No download of ${fileName} began after ${attempts} clicks`)
      await clickAgain(page, fileName)
    }
  } finally {
    page.off('download', note)
  }
}

/** Downloads are told apart by their address, never by their order. */
function nextDownload(
  page: Page,
  seen: readonly Download[],
  url: string,
  waitMs: number,
): Promise<Download | undefined> {
  // This search and the listener below run in one synchronous stretch, so no download can slip in
  // between them.
  const begun = seen.find((download) => download.url() === url)
  if (begun) return Promise.resolve(begun)
  return new Promise((resolve) => {
    const settle = (download?: Download) => {
      clearTimeout(timer)
      page.off('download', check)
      resolve(download)
    }
    const check = (download: Download) => {
      if (download.url() === url) settle(download)
    }
    // The timer calls `settle` without an argument, so a wait that runs out resolves to undefined.
    const timer = setTimeout(settle, waitMs)
    page.on('download', check)
  })
}

async function clickAgain(page: Page, fileName: string): Promise<void> {
  process.stderr.write(`  No download of ${fileName} began; clicking its link again\n`)
  const clicked = await page.evaluate((name) => window.quobrix.redownload(name), fileName)
  if (!clicked) throw new Error(`The link of ${fileName} expired before any download began`)
}
