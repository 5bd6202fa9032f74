type Picture = Pick<ImageData, 'width' | 'height' | 'data'>

/** By quality, Mb/s. */
type BitrateCeilings = Readonly<Record<'low' | 'medium' | 'high' | 'ultra', number>>

/** An encoder stays a little below or above what it is allowed. */
const CEILING_TOLERANCE = 0.1

/** How near the second picture comes to the first, in dB; equal ones are infinitely near. */
export function pixelPsnr(first: Picture, second: Picture): number {
  const { width, height } = first
  let sum = 0
  for (let y = 0; y < height; y++) {
    const row = Math.min(second.height - 1, Math.floor((y * second.height) / height))
    for (let x = 0; x < width; x++) {
      const column = Math.min(second.width - 1, Math.floor((x * second.width) / width))
      sum += (lumaAt(first, x, y) - lumaAt(second, column, row)) ** 2
    }
  }
  return 10 * Math.log10(255 ** 2 / (sum / (width * height)))
}

/** What helps against an export that lost detail to its bit rate. */
export function bitrateAdvice({
  bitrateMbps,
  ceilings,
}: {
  bitrateMbps?: number
  ceilings?: BitrateCeilings
}): string {
  if (bitrateMbps === undefined || !ceilings) return 'export at a higher quality'
  const { ultra } = ceilings
  if (bitrateMbps >= ultra * (1 - CEILING_TOLERANCE)) {
    return `even ultra's ${ultra} Mb/s is spent: fine grain or noise costs more than an export spends, so lower that effect or accept it`
  }
  const tiers = ['high', 'medium', 'low'] as const
  const spent = tiers.find((tier) => Math.abs(bitrateMbps / ceilings[tier] - 1) <= CEILING_TOLERANCE)
  return spent
    ? `the encoder spent what ${spent} allows: render it with --quality ultra (up to ${ultra} Mb/s)`
    : 'the encoder stopped on its own, short of what its quality allows, so a higher quality will not change it: what it loses is fine grain or noise, so lower that effect or accept it'
}

function lumaAt({ width, data }: Picture, x: number, y: number): number {
  const at = (y * width + x) * 4
  return 0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!
}
