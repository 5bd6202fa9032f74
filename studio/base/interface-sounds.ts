/** A short tone of layered oscillators under one envelope. */
export interface InterfaceSoundCue {
  layers: readonly CueLayer[]
  /** Seconds. */
  duration: number
  /** Seconds. */
  attack?: number
  /**
   * Multiplies the volume that the caller gives; 1 when left out.
   */
  gain?: number
  /** 0 to 1: how much pitch and level differ from one time to the next. */
  variation?: number
  filter?: { type: BiquadFilterType; freq: number; q?: number }
}

interface CueLayer {
  type: OscillatorType
  freq: number
  /** The tone glides here until the cue's end. */
  freqEnd?: number
  /** Cents. */
  detune?: number
  /** Seconds. */
  delay?: number
  gain: number
}

const CUES = {
  confirm: {
    layers: [
      { type: 'sine', freq: 660, gain: 0.7 },
      { type: 'sine', freq: 990, delay: 0.04, gain: 0.5 },
    ],
    duration: 0.14,
    gain: 0.5,
    variation: 0.1,
  },
  error: {
    layers: [
      { type: 'triangle', freq: 220, freqEnd: 165, gain: 0.8 },
      { type: 'triangle', freq: 220, freqEnd: 165, detune: 12, gain: 0.4 },
    ],
    duration: 0.2,
    gain: 0.5,
    filter: { type: 'lowpass', freq: 900 },
  },
} satisfies Record<string, InterfaceSoundCue>

/**
 * The cue's own gain scales this: at a gain of 0.5 the envelope peaks at 0.06.
 */
const VOLUME = 0.12
/** Exponential ramps can't reach 0. */
const SILENCE = 0.0001
const DEFAULT_ATTACK = 0.006

/**
 * Made by the first sound that may play, then shared by all later ones.
 */
let audioContext: AudioContext | null = null

/** Never throws; silent before the person's first click, as browsers want it, and without an audio context. */
export function playInterfaceSound(name: keyof typeof CUES): void {
  try {
    if (!navigator.userActivation?.hasBeenActive) return
    audioContext ??= new AudioContext({ latencyHint: 'interactive' })
    // Not awaited: the clock of a suspended context stands still, so a cue scheduled at its
    // current time sounds once the context runs.
    if (audioContext.state === 'suspended') void audioContext.resume()
    playInterfaceCue(audioContext, audioContext.destination, CUES[name], audioContext.currentTime, VOLUME)
  } catch {
    // A missing tone is no reason to fail what it goes with.
  }
}

/** Schedules the cue's nodes, which clean up after themselves. */
export function playInterfaceCue(
  context: BaseAudioContext,
  destination: AudioNode,
  cue: InterfaceSoundCue,
  start: number,
  volume: number,
  random: () => number = Math.random,
): void {
  // Leaves before any node exists. Without layers no oscillator would ever end, and the envelope
  // would stay connected.
  if (cue.layers.length === 0 || cue.duration <= 0 || volume <= 0) return
  const end = start + cue.duration
  const envelope = makeEnvelope(context, cue, start, volume)
  const output = cue.filter ? makeFilter(context, cue.filter) : null
  if (output) envelope.connect(output)
  ;(output ?? envelope).connect(destination)

  // Layers share the envelope and the filter, so only the last one to end may disconnect these.
  let sounding = cue.layers.length
  for (const layer of cue.layers) {
    const { oscillator, gain } = makeLayer(context, layer, cue.variation ?? 0, start, end, random)
    oscillator.connect(gain).connect(envelope)
    oscillator.onended = () => {
      oscillator.disconnect()
      gain.disconnect()
      sounding--
      if (sounding > 0) return
      envelope.disconnect()
      output?.disconnect()
    }
  }
}

function makeEnvelope(
  context: BaseAudioContext,
  cue: InterfaceSoundCue,
  start: number,
  volume: number,
): GainNode {
  // The rise takes at most half of the cue, which leaves room for the fall: a cue of 0.008 seconds
  // rises for 0.004, not for the default 0.006.
  const attack = Math.max(0.001, Math.min(cue.attack ?? DEFAULT_ATTACK, cue.duration / 2))
  const peak = Math.max(SILENCE, (cue.gain ?? 1) * volume)
  const envelope = context.createGain()
  envelope.gain.setValueAtTime(SILENCE, start)
  envelope.gain.linearRampToValueAtTime(peak, start + attack)
  envelope.gain.exponentialRampToValueAtTime(SILENCE, start + cue.duration)
  // The exponential fall ends at 0.0001, still above nothing; this step makes it a true 0.
  envelope.gain.setValueAtTime(0, start + cue.duration)
  return envelope
}

function makeFilter(context: BaseAudioContext, settings: NonNullable<InterfaceSoundCue['filter']>) {
  const filter = context.createBiquadFilter()
  filter.type = settings.type
  filter.frequency.value = settings.freq
  if (settings.q !== undefined) filter.Q.value = settings.q
  return filter
}

function makeLayer(
  context: BaseAudioContext,
  layer: CueLayer,
  variation: number,
  start: number,
  end: number,
  random: () => number,
): { oscillator: OscillatorNode; gain: GainNode } {
  // Draws anew at each call, between minus and plus the variation, so pitch and level of a layer
  // differ independently.
  const spread = () => (2 * random() - 1) * variation
  // 1200 cents are an octave. A variation of 0.1 shifts by up to 6 cents, which moves 660 Hz to
  // about 662.3 at most.
  const ratio = 2 ** (((layer.detune ?? 0) + spread() * 60) / 1200)
  const layerStart = start + Math.max(0, layer.delay ?? 0)
  const oscillator = context.createOscillator()
  oscillator.type = layer.type
  oscillator.frequency.setValueAtTime(Math.max(1, layer.freq * ratio), layerStart)
  if (layer.freqEnd !== undefined) {
    // The same ratio as at the start keeps the interval of the glide; the floor of 1 keeps the
    // target of the exponential ramp above 0.
    oscillator.frequency.exponentialRampToValueAtTime(Math.max(1, layer.freqEnd * ratio), end)
  }
  const gain = context.createGain()
  // A variation of 0.1 changes the level by up to 1.5 percent.
  gain.gain.value = Math.max(SILENCE, layer.gain * (1 + spread() * 0.15))
  oscillator.start(layerStart)
  // Layers stop together, so a delayed one is shorter: the second tone of `confirm` lasts 0.1 of
  // 0.14 seconds.
  oscillator.stop(end)
  return { oscillator, gain }
}
