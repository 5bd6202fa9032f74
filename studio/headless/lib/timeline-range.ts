/** What a render shows, in frames of the timeline; the points of a request count those of the file. */
export function timelineRange(
  { inPoint, outPoint }: { inPoint?: number | null; outPoint?: number | null },
  fileFps: number,
  timelineFps: number,
): { start: number; end: number | null } {
  const toTimeline = (point: number) => Math.round((point * timelineFps) / fileFps)
  const start = toTimeline(inPoint ?? 0)
  const end = typeof outPoint === 'number' ? Math.max(start + 1, toTimeline(outPoint)) : null
  return { start, end }
}
