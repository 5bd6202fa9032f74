/*
 * Synthesises drum notes from decaying tones and filtered noise. `open` gives each note its own
 * filters and phase, and returns a function that makes one sample a call. That function carries
 * state from call to call, so it has to be called once for each sample, in order of time. Chance
 * comes from the `random` passed in alone.
 */
import { StateVariableFilter } from './state-variable-filter'
import { type PlayedNote, struckLevel, TURN } from './voice'

/**
 * The kick ignores `pan` and stays in the middle; the clap and the shaker ignore `decay`.
 */
interface Hit {
  gain: number
  pan?: number
  /** Seconds. */
  decay?: number
}

/** Square tones that share no harmonics: together they ring like thin metal. */
const METAL_HERTZ = [205.3, 304.4, 369.6, 522.7, 800, 1204.4]

export function kick({ gain, decay = 0.16, tone = 47 }: Hit & { tone?: number }): PlayedNote {
  const length = 0.5
  return {
    seconds: length,
    pan: 0,
    open(sampleRate, random) {
      const filter = new StateVariableFilter(sampleRate)
      let phase = 0
      return (time) => {
        // The pitch falls from 182 Hz (47 + 105 + 30) towards 47. Adding up the phase keeps the
        // wave unbroken on the way, which `time` times a changing pitch would not.
        phase += (tone + 105 * Math.exp(-time / 0.028) + 30 * Math.exp(-time / 0.004)) / sampleRate
        const body =
          Math.sin(TURN * phase) * struckLevel(time, { length, attack: 0.0015, decay, release: 0.05 })
        // Noise is drawn only in the first 12 ms; later samples take nothing from `random`.
        const tick =
          time < 0.012
            ? filter.bandPass(noise(random), 3500, 0.2) *
              struckLevel(time, { length: 0.012, attack: 0.0005, decay: 0.003, release: 0.004 })
            : 0
        // The division brings a sum of 1 out at exactly `gain`; louder sums flatten out below
        // about 1.13 times it.
        return (gain * Math.tanh(1.4 * (body + 0.6 * tick))) / Math.tanh(1.4)
      }
    },
  }
}

/** Three bursts, as hands never meet at once, and the room after them. */
export function clap({ gain, pan = 0 }: Hit): PlayedNote {
  const bursts = [
    { start: 0, decay: 0.006, level: 0.7 },
    { start: 0.009, decay: 0.008, level: 0.7 },
    { start: 0.019, decay: 0.01, level: 1 },
  ]
  return {
    seconds: 0.42,
    pan,
    open(sampleRate, random) {
      const body = new StateVariableFilter(sampleRate)
      const edge = new StateVariableFilter(sampleRate)
      return (time) => {
        const tail = { length: 0.4, attack: 0.003, decay: 0.09, release: 0.05 }
        // The room begins 20 ms in and lasts 0.4 s, which makes the 0.42 s of the note; change
        // them together.
        let level = 0.45 * struckLevel(time - 0.02, tail)
        for (const { start, decay, level: strength } of bursts) {
          level +=
            strength * struckLevel(time - start, { length: 0.03, attack: 0.0008, decay, release: 0.005 })
        }
        return 2.4 * gain * level * edge.highPass(body.bandPass(noise(random), 1250, 0.35), 650)
      }
    },
  }
}

export function snare({ gain, pan = 0, decay = 0.1 }: Hit): PlayedNote {
  const length = 0.08 + 4 * decay
  return {
    seconds: length,
    pan,
    open(sampleRate, random) {
      const wires = new StateVariableFilter(sampleRate)
      const air = new StateVariableFilter(sampleRate)
      let phase = 0
      return (time) => {
        phase += (182 + 90 * Math.exp(-time / 0.012)) / sampleRate
        const skin =
          Math.sin(TURN * phase) * struckLevel(time, { length, attack: 0.001, decay: 0.055, release: 0.02 })
        // One noise value feeds both filters, so the two bands belong to the same hiss.
        const hiss = noise(random)
        const rattle = 0.9 * wires.bandPass(hiss, 2600, 0.1) + 0.35 * air.highPass(hiss, 6500)
        return (
          gain *
          (0.8 * skin + 1.6 * rattle * struckLevel(time, { length, attack: 0.0012, decay, release: 0.03 }))
        )
      }
    },
  }
}

export function hat({ gain, pan = 0, decay = 0.028 }: Hit): PlayedNote {
  return metalVoice({ gain, pan, decay, attack: 0.0006, cutoff: 7600, ring: 0.35 })
}

export function openHat({ gain, pan = 0, decay = 0.13 }: Hit): PlayedNote {
  return metalVoice({ gain, pan, decay, attack: 0.001, cutoff: 7400, ring: 0.4 })
}

export function crash({ gain, pan = -0.12, decay = 1.1 }: Hit): PlayedNote {
  return metalVoice({ gain, pan, decay, attack: 0.002, cutoff: 4200, ring: 0.25 })
}

export function shaker({ gain, pan = 0 }: Hit): PlayedNote {
  const length = 0.11
  return {
    seconds: length,
    pan,
    open(sampleRate, random) {
      const grains = new StateVariableFilter(sampleRate)
      return (time) =>
        1.6 *
        gain *
        grains.bandPass(noise(random), 6800, 0.3) *
        struckLevel(time, { length, attack: 0.014, decay: 0.024, release: 0.03 })
    },
  }
}

/** `pitch` in hertz. */
export function tom({ gain, pitch, pan = 0, decay = 0.3 }: Hit & { pitch: number }): PlayedNote {
  const length = 1.1
  return {
    seconds: length,
    pan,
    open(sampleRate, random) {
      const stick = new StateVariableFilter(sampleRate)
      let phase = 0
      return (time) => {
        // It starts at 1.55 times the pitch: a tom of 100 Hz falls from 155.
        phase += (pitch * (1 + 0.55 * Math.exp(-time / 0.035))) / sampleRate
        // The overtone shares the phase, so it bends along with the skin, and it fades sooner.
        const skin = Math.sin(TURN * phase) + 0.25 * Math.sin(TURN * 1.59 * phase) * Math.exp(-time / 0.06)
        const slap = stick.lowPass(noise(random), 1900, 0.1) * Math.exp(-time / 0.018)
        const level = struckLevel(time, { length, attack: 0.0015, decay, release: 0.2 })
        // The level stays outside `tanh`, so the tone keeps its saturation as it fades.
        return gain * Math.tanh(1.3 * (skin + 0.9 * slap)) * level
      }
    },
  }
}

function metalVoice(hit: {
  gain: number
  pan: number
  decay: number
  attack: number
  cutoff: number
  ring: number
}): PlayedNote {
  const { gain, pan, decay, attack, cutoff, ring } = hit
  // A hat of 0.028 lasts about 0.14 s, a crash of 1.1 about 5.5 s.
  const length = attack + 5 * decay
  return {
    seconds: length,
    pan,
    open(sampleRate, random) {
      const filter = new StateVariableFilter(sampleRate)
      // Drawn once a note and shared by the six tones, so that repeated hits don't start alike.
      const offset = random()
      return (time) => {
        let metal = 0
        // These pitches stand still, so the phase can come straight from `time`. At 1 ms with an
        // offset of 0.9, 800 Hz is at 1.7 turns, past the half, and adds -1.
        for (const hertz of METAL_HERTZ) metal += (hertz * time + offset) % 1 < 0.5 ? 1 : -1
        const level = struckLevel(time, { length, attack, decay, release: decay })
        return 1.8 * gain * level * filter.highPass(noise(random) + (ring * metal) / 2, cutoff, 0.1)
      }
    },
  }
}

function noise(random: () => number): number {
  // Takes values from 0 to 1 and centres them on 0.
  return 2 * random() - 1
}
