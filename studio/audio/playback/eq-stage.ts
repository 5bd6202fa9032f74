/*
 * Runs sound through a row of filters set from one `AudioEqSettings`: input, first end band, five
 * middle bands, last end band, output gain. The middle bands are always there as biquad filters,
 * and one that is off stays in the row without effect. An end band has no node when it is off, a
 * row of IIR filters when it cuts, and one biquad otherwise. `update` glides what the existing
 * nodes can take over and asks `needsEqRebuild` whether the end bands need new ones.
 */
import type { AudioEqSettings } from '@/document/records'
import { audioEqSections, normalizeAudioEq } from '@/document/values/audio-eq'
import { decibelsToGain } from '../gains'

/** The time constant of a change; moves of a control do not click. */
const GLIDE_SECONDS = 0.01
const MID_BAND = { frequencyHz: 1000, q: 0.9 }

type EndBand = 'band1' | 'band6'
type MiddleBand = 'low' | 'lowMid' | 'highMid' | 'high'

const PASS_TYPES = { band1: 'high-pass', band6: 'low-pass' } as const

interface BandSettings {
  isOn: boolean
  type: string
  frequencyHz: number
  gainDb: number
  q: number
}

/** One equaliser stage as Web Audio nodes. */
export class EqStage {
  readonly input: GainNode
  readonly output: GainNode
  private band1: AudioNode[]
  private readonly middle: Record<MiddleBand | 'mid', BiquadFilterNode>
  private band6: AudioNode[]
  private settings: AudioEqSettings

  constructor(
    private readonly context: BaseAudioContext,
    settings = normalizeAudioEq({}),
  ) {
    this.settings = settings
    this.input = new GainNode(context)
    this.output = new GainNode(context, { gain: decibelsToGain(settings.outputGainDb) })
    this.middle = {
      low: bandNode(context, bandOf(settings, 'low')),
      lowMid: bandNode(context, bandOf(settings, 'lowMid')),
      mid: bandNode(context, midBand(settings)),
      highMid: bandNode(context, bandOf(settings, 'highMid')),
      high: bandNode(context, bandOf(settings, 'high')),
    }
    this.band1 = endBandNodes(context, settings, 'band1')
    this.band6 = endBandNodes(context, settings, 'band6')
    this.wire()
  }

  /** Keeps the nodes unless an end band is built in another way. */
  update(settings: AudioEqSettings): void {
    const previous = this.settings
    this.settings = settings
    this.glide(this.output.gain, decibelsToGain(settings.outputGainDb))
    this.setBand(this.middle.low, bandOf(settings, 'low'))
    this.setBand(this.middle.lowMid, bandOf(settings, 'lowMid'))
    this.setBand(this.middle.mid, midBand(settings))
    this.setBand(this.middle.highMid, bandOf(settings, 'highMid'))
    this.setBand(this.middle.high, bandOf(settings, 'high'))
    if (needsEqRebuild(previous, settings)) {
      // Must come before the two fields are replaced: `nodes` reads them, and the old filters
      // would otherwise stay linked beside the new ones.
      this.disconnect()
      this.band1 = endBandNodes(this.context, settings, 'band1')
      this.band6 = endBandNodes(this.context, settings, 'band6')
      this.wire()
      return
    }
    for (const [band, nodes] of [
      ['band1', this.band1],
      ['band6', this.band6],
    ] as const) {
      const [node] = nodes
      // A band that is off has no node, and the IIR filters of a cut have nothing to set, so both
      // are passed over.
      if (node instanceof BiquadFilterNode) this.setBand(node, bandOf(settings, band))
    }
  }

  /** Leaves what `output` is connected to. */
  disconnect(): void {
    for (const node of this.nodes.slice(0, -1)) node.disconnect()
  }

  private get nodes(): AudioNode[] {
    const { low, lowMid, mid, highMid, high } = this.middle
    return [this.input, ...this.band1, low, lowMid, mid, highMid, high, ...this.band6, this.output]
  }

  private wire(): void {
    // `connect` returns the node it was given, so each step goes on from the one just reached.
    this.nodes.reduce((from, to) => from.connect(to))
  }

  private setBand(node: BiquadFilterNode, band: BandSettings): void {
    const { type, frequency, gain, Q } = filterOptions(band)
    node.type = type
    this.glide(node.frequency, frequency)
    this.glide(node.gain, gain)
    this.glide(node.Q, Q)
  }

  /**
   * Starts from the present value and covers about 63 % of the remaining way in each time
   * constant: from 0 to 6 dB it is near 3.8 dB after 10 ms and 5.7 dB after 30 ms.
   */
  private glide(param: AudioParam, value: number): void {
    param.setTargetAtTime(value, this.context.currentTime, GLIDE_SECONDS)
  }
}

/** An end band that cuts is a row of fixed filters; everything else is set on the nodes as they are. */
export function needsEqRebuild(before: AudioEqSettings, after: AudioEqSettings): boolean {
  return (['band1', 'band6'] as const).some((band) => {
    if (before[`${band}Enabled`] !== after[`${band}Enabled`]) return true
    if (before[`${band}Type`] !== after[`${band}Type`]) return true
    // Switch and type are equal by now, so the answer holds for `before` too. Moving a high-pass
    // `band1` from 80 to 100 Hz needs new filters; with another type the same move glides on its
    // biquad.
    if (!isCut(after, band)) return false
    return (
      before[`${band}FrequencyHz`] !== after[`${band}FrequencyHz`] ||
      before[`${band}SlopeDbPerOct`] !== after[`${band}SlopeDbPerOct`]
    )
  })
}

function isCut(settings: AudioEqSettings, band: EndBand): boolean {
  return settings[`${band}Enabled`] && settings[`${band}Type`] === PASS_TYPES[band]
}

function endBandNodes(context: BaseAudioContext, settings: AudioEqSettings, band: EndBand): AudioNode[] {
  if (!settings[`${band}Enabled`]) return []
  if (!isCut(settings, band)) return [bandNode(context, bandOf(settings, band))]
  // Only the cut's own fields go in, not the band's gain or Q. Each section that comes out,
  // computed for this context's sample rate, becomes one second-order filter; the leading 1 of its
  // feedback is the coefficient the others are scaled to.
  const cutAlone = normalizeAudioEq({
    [`${band}Enabled`]: true,
    [`${band}Type`]: PASS_TYPES[band],
    [`${band}FrequencyHz`]: settings[`${band}FrequencyHz`],
    [`${band}SlopeDbPerOct`]: settings[`${band}SlopeDbPerOct`],
  })
  return audioEqSections(cutAlone, context.sampleRate).map(
    ({ b0, b1, b2, a1, a2 }) =>
      new IIRFilterNode(context, { feedforward: [b0, b1, b2], feedback: [1, a1, a2] }),
  )
}

function bandNode(context: BaseAudioContext, band: BandSettings): BiquadFilterNode {
  return new BiquadFilterNode(context, filterOptions(band))
}

/** A band that is off is a peak of 0 dB. */
function filterOptions({ isOn, type, frequencyHz, gainDb, q }: BandSettings) {
  return {
    type: (isOn ? type.replace('-', '') : 'peaking') as BiquadFilterType,
    frequency: frequencyHz,
    gain: isOn ? gainDb : 0,
    Q: q,
  }
}

function bandOf(settings: AudioEqSettings, band: MiddleBand | EndBand): BandSettings {
  return {
    isOn: settings[`${band}Enabled`],
    type: settings[`${band}Type`],
    frequencyHz: settings[`${band}FrequencyHz`],
    gainDb: settings[`${band}GainDb`],
    q: settings[`${band}Q`],
  }
}

/**
 * Only the gain comes from the settings; the band has no switch, and at 0 dB it changes nothing.
 */
function midBand({ midGainDb }: AudioEqSettings): BandSettings {
  return { isOn: true, type: 'peaking', gainDb: midGainDb, ...MID_BAND }
}
