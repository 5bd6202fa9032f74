/** Sound between two times, as the text shows it. */
export interface SoundStretch {
  channels: readonly Float32Array[]
  sampleRate: number
  /** Seconds on the stretch's own clock. */
  start: number
  /**
   * Must lie after start, because times are divided by the difference.
   */
  end: number
}

/** A row of signs under the wave. */
export interface MarkRow {
  /**
   * Label in front of the row; one character keeps its signs aligned with the wave.
   */
  row: string
  marks: readonly WaveformMark[]
}

export interface WaveformMark {
  char: string
  time: number
  /** The sign is repeated up to here. */
  end?: number
}

interface WaveformText {
  rows: string[]
  columnSeconds: number
  /** A list a channel, dBFS; null for digital silence. */
  envelope: { peakDb: (number | null)[][]; rmsDb: (number | null)[][] }
  /** How far the channels together lie under each alone; null in mono and in silence. */
  monoLossDb: number | null
}

const HEIGHTS = '▁▂▃▄▅▆▇█'
/**
 * −60 dBFS as an amplitude, which is 0.001.
 */
const FLOOR = 10 ** (-60 / 20)
const TICK_COLUMNS = 12

/** Peaks on a square-root scale, one row a channel, with marks and a time axis. */
export function renderWaveformText(
  stretch: SoundStretch,
  columns: number,
  markRows: readonly MarkRow[],
): WaveformText {
  const { channels, start, end } = stretch
  const columnSeconds = (end - start) / columns
  const measured = channels.map((samples) => measureColumns(samples, columns))
  const names =
    channels.length === 1 ? [' '] : channels.length === 2 ? ['L', 'R'] : channels.map((_, at) => `${at + 1}`)
  // Only stereo gets a mono row. The channels are added sample by sample, so both need the same
  // length.
  const mono =
    channels.length === 2 ? channels[0]!.map((sample, at) => (sample + channels[1]![at]!) / 2) : null
  const rows = [
    ...measured.map(({ peaks }, channel) => `${names[channel]} ${drawPeaks(peaks)}`),
    ...(mono ? [`M ${drawPeaks(measureColumns(mono, columns).peaks)}`] : []),
    ...markRows.map(({ row, marks }) => `${row} ${drawMarks(marks, stretch, columns)}`),
    `  ${drawAxis(start, columnSeconds, columns)}`,
  ]
  return {
    rows,
    columnSeconds,
    envelope: {
      peakDb: measured.map(({ peaks }) => peaks.map(toDecibels)),
      rmsDb: measured.map(({ levels }) => levels.map(toDecibels)),
    },
    monoLossDb: mono && monoLoss(channels, mono),
  }
}

/**
 * Column edges are rounded down from exact fractions, so no sample is lost or counted twice: 10
 * samples in 4 columns split at 0, 2, 5, 7 and 10. With fewer samples than columns some parts are
 * empty and measure 0.
 */
function measureColumns(samples: Float32Array, columns: number): { peaks: number[]; levels: number[] } {
  const peaks: number[] = []
  const levels: number[] = []
  for (let column = 0; column < columns; column++) {
    const part = samples.subarray(
      Math.floor((column * samples.length) / columns),
      Math.floor(((column + 1) * samples.length) / columns),
    )
    peaks.push(part.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0))
    levels.push(rootMeanSquare(part))
  }
  return { peaks, levels }
}

function drawPeaks(peaks: readonly number[]): string {
  return peaks
    .map((peak) => {
      if (peak < FLOOR) return '·'
      // A peak of 0.25 has the root 0.5 and takes the fifth of the eight heights. Full scale would
      // give index 8, so it is held at the last one.
      return HEIGHTS[Math.min(HEIGHTS.length - 1, Math.floor(Math.sqrt(peak) * HEIGHTS.length))]
    })
    .join('')
}

function drawMarks(marks: readonly WaveformMark[], { start, end }: SoundStretch, columns: number): string {
  const signs = new Array<string>(columns).fill(' ')
  const columnOf = (time: number) => {
    // Held inside the row, so a mark at the very end falls into the last column instead of past
    // it.
    return Math.max(0, Math.min(columns - 1, Math.floor((columns * (time - start)) / (end - start))))
  }
  // A mark without an end fills one column. Later marks overwrite earlier ones, so callers set the
  // priority by order.
  for (const { char, time, end: until = time } of marks) signs.fill(char, columnOf(time), columnOf(until) + 1)
  return signs.join('').trimEnd()
}

function drawAxis(start: number, columnSeconds: number, columns: number): string {
  // Ticks less than a second apart need two decimals to stay distinct.
  const digits = columnSeconds * TICK_COLUMNS < 1 ? 2 : 1
  let axis = ''
  // A tick is written only where its full width fits: 40 columns get ticks at 0, 12 and 24.
  for (let column = 0; column + TICK_COLUMNS <= columns; column += TICK_COLUMNS) {
    axis += `|${(start + column * columnSeconds).toFixed(digits)}`.padEnd(TICK_COLUMNS)
  }
  return `${axis.trimEnd()} s`
}

function monoLoss(channels: readonly Float32Array[], mono: Float32Array): number | null {
  // Root of the mean power of the channels, the level that the mono mix is held against.
  const apart = Math.sqrt(
    channels.reduce((sum, samples) => sum + rootMeanSquare(samples) ** 2, 0) / channels.length,
  )
  if (apart === 0) return null
  // Identical channels give 0 dB, and sound in one of two channels gives 3 dB. The lower bound on
  // the mono level avoids a division by zero and caps complete cancellation at 100 dB.
  return Math.round(200 * Math.log10(apart / Math.max(rootMeanSquare(mono), apart * 1e-5))) / 10
}

function rootMeanSquare(samples: Float32Array): number {
  // An empty part gives 0 rather than NaN.
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / Math.max(1, samples.length))
}

function toDecibels(amplitude: number): number | null {
  // Multiplying by 200 and dividing by 10 after rounding leaves one decimal: 0.5 becomes −6. Zero
  // has no finite level, hence null.
  return amplitude > 0 ? Math.round(200 * Math.log10(amplitude)) / 10 : null
}
