/*
 * Builds the noise and tone sweeps around a hit: a riser that swells towards its end, and an
 * impact that strikes and dies away. Each returns several notes to be sounded together, placed at
 * the sides and in the middle. A note's `open` makes fresh oscillator, phase and filter state, and
 * the function it returns must be called for one sample after another.
 */
import { StateVariableFilter } from './state-variable-filter'
import { type PlayedNote, Sawtooth, struckLevel, TURN } from './voice'

interface Sweep {
  gain: number
  /** Seconds. */
  length: number
}

/** Rushes up to a hit. */
export function playRiser({ gain, length }: Sweep): PlayedNote[] {
  const wind = [-0.5, 0.5].map(
    (pan): PlayedNote => ({
      seconds: length,
      pan,
      open(sampleRate, random) {
        const filter = new StateVariableFilter(sampleRate)
        return (time) => {
          const progress = time / length
          // Equal steps of time raise the noise band by equal ratios, from 300 to 8000 Hz; halfway
          // it stands near 1550 Hz.
          const air = filter.bandPass(2 * random() - 1, 300 * (8000 / 300) ** progress, 0.55)
          return 1.6 * gain * progress ** 2.2 * air * riserEnd(progress)
        }
      },
    }),
  )
  const tone: PlayedNote = {
    seconds: length,
    pan: 0,
    open(sampleRate) {
      const saw = new Sawtooth()
      return (time) => {
        const progress = time / length
        const sound = saw.next((110 * 2 ** (2.5 * progress)) / sampleRate)
        return 0.18 * gain * progress ** 3 * sound * riserEnd(progress)
      }
    },
  }
  return [...wind, tone]
}

/** A deep boom with a burst of air. */
export function playImpact({ gain, length }: Sweep): PlayedNote[] {
  const envelope = { length, attack: 0.002, decay: length / 4, release: length / 3 }
  const boom: PlayedNote = {
    seconds: length,
    pan: 0,
    open(sampleRate) {
      let phase = 0
      return (time) => {
        // The phase is summed sample by sample because the pitch falls, from 108 towards 38 Hz;
        // frequency times time would give the wrong pitch.
        phase += (38 + 70 * Math.exp(-time / 0.09)) / sampleRate
        return gain * Math.tanh(1.5 * Math.sin(TURN * phase)) * struckLevel(time, envelope)
      }
    },
  }
  const air = [-0.7, 0.7].map(
    (pan): PlayedNote => ({
      seconds: length,
      pan,
      open(sampleRate, random) {
        const filter = new StateVariableFilter(sampleRate)
        return (time) => {
          const dull = 500 + 6000 * Math.exp(-time / (0.12 * length))
          const level = struckLevel(time, { ...envelope, decay: length / 7 })
          return 0.3 * gain * filter.lowPass(2 * random() - 1, dull, 0.1) * level
        }
      },
    }),
  )
  return [boom, ...air]
}

/** Full until just before the end, then a soft stop. */
function riserEnd(progress: number): number {
  const from = 0.985
  // Falls to 0 over the last 1.5 %, 30 ms of a riser of 2 s, so that it doesn't end in a click.
  return progress < from ? 1 : 0.5 + 0.5 * Math.cos((Math.PI * (progress - from)) / (1 - from))
}
