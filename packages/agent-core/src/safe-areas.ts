/** What stays free on each side, in percent of the canvas. */
const MARGINS = {
  title: { top: 5, bottom: 5, left: 5, right: 5 },
  action: { top: 3.5, bottom: 3.5, left: 3.5, right: 3.5 },
  reels: { top: 12, bottom: 25, left: 6, right: 12 },
  tiktok: { top: 12, bottom: 25, left: 6, right: 12 },
  shorts: { top: 12, bottom: 25, left: 6, right: 12 },
  'instagram-feed': { top: 6, bottom: 6, left: 6, right: 6 },
  youtube: { top: 5, bottom: 12, left: 5, right: 5 },
}

export type SafeArea = keyof typeof MARGINS

export const SAFE_AREAS = Object.keys(MARGINS) as SafeArea[]

/** The free rectangle in canvas pixels; by default that of "tiktok" on a vertical canvas, else of "title". */
export function safeAreaRect(
  name: SafeArea | undefined,
  canvas: { width: number; height: number },
): { left: number; top: number; width: number; height: number } {
  const margins = MARGINS[name ?? (canvas.height > canvas.width ? 'tiktok' : 'title')]
  return {
    left: (canvas.width * margins.left) / 100,
    top: (canvas.height * margins.top) / 100,
    width: (canvas.width * (100 - margins.left - margins.right)) / 100,
    height: (canvas.height * (100 - margins.top - margins.bottom)) / 100,
  }
}
