export interface DrawnPage {
  width: number
  height: number
  /** The file in base64. */
  png: string
}

/** Answers once the viewer inside the page has opened its document or given up. Runs in that page. */
export function awaitViewer(longestMs: number): Promise<'open' | 'failed' | 'locked' | 'silent'> {
  const viewer = document.querySelector('embed') as unknown as Window
  // It hears nothing before its own scripts have loaded.
  const asking = setInterval(() => viewer.postMessage({ type: 'initialize' }, '*'), 100)
  return new Promise<'open' | 'failed' | 'locked' | 'silent'>((answered) => {
    setTimeout(answered, longestMs, 'silent')
    addEventListener('message', ({ data }) => {
      if (data.type === 'passwordPrompted') answered('locked')
      if (data.type === 'documentLoaded') answered(data.load_state === 'success' ? 'open' : 'failed')
    })
  }).finally(() => clearInterval(asking))
}

/**
 * Cuts the page out of a picture of the document viewer, which puts a shadow around it. Runs in a web page, so it
 * knows nothing but its argument. Answers null while no page shows.
 */
export async function cutOutPage(picture: string): Promise<DrawnPage | null> {
  const bytes = Uint8Array.from(atob(picture), (character) => character.charCodeAt(0))
  const image = await createImageBitmap(new Blob([bytes]))
  const { height } = image
  let { width } = image
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(image, 0, 0)
  const row = pixels(context.getImageData(0, height >> 1, width, 1))
  const column = pixels(context.getImageData(width >> 1, 0, 1, height))
  const background = row[0]!
  const scrollbar = row.toReversed().findIndex((pixel) => pixel.join() === background.join())
  if (scrollbar > 0 && scrollbar <= 20) {
    width -= scrollbar
    row.length = width
  }
  const [left, top] = [startOfPage(row), startOfPage(column)]
  const [right, bottom] = [startOfPage(row.reverse()), startOfPage(column.reverse())]
  const page = { width: width - left - right, height: height - top - bottom }
  if (page.width <= 0 || page.height <= 0) return null

  const canvas = new OffscreenCanvas(page.width, page.height)
  canvas.getContext('2d')!.drawImage(image, -left, -top)
  const reader = new FileReader()
  const isRead = new Promise((resolve) => reader.addEventListener('load', resolve))
  reader.readAsDataURL(await canvas.convertToBlob())
  await isRead
  return { ...page, png: (reader.result as string).split(',')[1]! }

  function pixels({ data }: ImageData): number[][] {
    return Array.from({ length: data.length / 4 }, (_, index) => [...data.subarray(index * 4, index * 4 + 3)])
  }

  /** The shadow darkens towards the page in small, short steps. What stays alike for longer is a dark page. */
  function startOfPage(line: readonly number[][]): number {
    let start = line.findIndex((pixel) => pixel.join() !== background.join())
    if (start < 0) return line.length
    let before = background
    for (let at = start; at < line.length; at++) {
      const pixel = line[at]!
      const drops = pixel.map((value, channel) => before[channel]! - value)
      if (Math.min(...drops) < 0 || Math.max(...drops) > Math.max(...background) / 10) return at
      if (Math.max(...drops) > 0) start = at
      else if (at - start > line.length / 50) return start
      before = pixel
    }
    return start
  }
}
