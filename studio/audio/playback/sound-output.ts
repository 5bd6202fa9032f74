/*
 * Sends all sound through one gain node to the device, and beside it through a splitter into one
 * analyser per side. The meters sit on a side branch, so reading them leaves the sound unchanged.
 */
import { meterPercent } from '../gains'

const METER_SAMPLES = 1024

/** The last nodes that all played sound passes, with a meter for each side. */
export class SoundOutput {
  readonly input: GainNode
  private readonly meters: readonly AnalyserNode[]
  /**
   * Shared by both sides, as each reading overwrites it whole.
   */
  private readonly samples = new Float32Array(METER_SAMPLES)

  constructor(readonly context: AudioContext) {
    // Forces two channels, so mono sound reaches both meters.
    this.input = new GainNode(context, {
      channelCount: 2,
      channelCountMode: 'explicit',
      channelInterpretation: 'speakers',
    })
    const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 })
    this.input.connect(context.destination)
    this.input.connect(splitter)
    this.meters = [0, 1].map((side) => {
      const meter = new AnalyserNode(context, { fftSize: METER_SAMPLES })
      splitter.connect(meter, side)
      return meter
    })
  }

  /** 0 to 100, of the last 20 ms. */
  levelOf(side: 0 | 1): number {
    this.meters[side]!.getFloatTimeDomainData(this.samples)
    let peak = 0
    for (let i = 0; i < METER_SAMPLES; i++) peak = Math.max(peak, Math.abs(this.samples[i]!))
    return meterPercent(peak)
  }
}
