/** Time stamps of one piece that differ by less are the same: many containers round them to milliseconds. */
const STAMP_SLACK_SECONDS = 0.001

/** The sample at which a decoded piece was laid before, so that what is decoded from it on fits there; else its own. */
export function placeAtSeam(stamped: number, laid: readonly number[], sampleRate: number): number {
  return laid.findLast((at) => Math.abs(at - stamped) <= STAMP_SLACK_SECONDS * sampleRate) ?? stamped
}
