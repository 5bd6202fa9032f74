/** Passes on whole percents, each once: work on a long film has hundreds of thousands of steps. */
export function wholePercents(report: (percent: number) => void): (percent: number) => void {
  let reported: number | null = null
  return (value) => {
    const percent = Math.floor(value)
    if (percent === reported) return
    reported = percent
    report(percent)
  }
}
