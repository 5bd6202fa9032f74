/*
 * Makes longer sounds whose loudness, colour and place follow the progress from 0 to 1, besides
 * one that is cut into random pieces. Sounds with a peak rise to it by a power curve and fall
 * after it by a cosine, and both halves meet at 1 so that the level doesn't jump. The same curve
 * often drives the noise bed or a filter's cutoff, so loudness and colour move together.
 * Oscillators, filters and the place in the list of pieces are kept between samples, so samples
 * must be asked for in order and each run needs its own recipe.
 */
import { lastOf } from '@/base/known-entries'
import { StateVariableFilter } from '../music/state-variable-filter'
import { Sawtooth } from '../music/voice'
import {
  attack,
  glide,
  noiseBed,
  reverb,
  SFX_RATE,
  type SfxContext,
  type SfxRecipe,
  saw,
  sine,
} from './recipe'

/** Passes by: loudest just after its middle. */
export function whoosh(context: SfxContext): SfxRecipe {
  const bed = noiseBed(context)
  const peak = 0.55
  return {
    sample(_time, progress) {
      // Climbs from 0 to 1 at the peak and back to 0 at the end: at 0.775 it is 0.225 / 0.45 =
      // 0.5, for which the level below is about 0.35.
      const near = progress < peak ? progress / peak : (1 - progress) / (1 - peak)
      return Math.sin((Math.PI / 2) * near) ** 3 * bed(near)
    },
    pan: (progress) => 1.2 * (progress - 0.5),
    effects: [reverb(0.08 + 0.08 * context.intensity, 0.5)],
  }
}

export function swooshIn(context: SfxContext): SfxRecipe {
  const bed = noiseBed(context)
  const peak = 0.88
  return {
    sample(_time, progress) {
      // At 0.44 the level is 0.5 ** 2.4, about 0.19; at 0.94, halfway through the tail, it is 0.5.
      const level =
        progress < peak
          ? (progress / peak) ** 2.4
          : Math.cos(((progress - peak) / (1 - peak)) * (Math.PI / 2)) ** 2
      // Past the peak the quotient would exceed 1, so the bed is held at its peak value through
      // the tail.
      return level * bed(Math.min(1, progress / peak))
    },
    pan: (progress) => 0.5 * (progress - 1),
    effects: [reverb(0.08, 0.4)],
  }
}

export function swooshOut(context: SfxContext): SfxRecipe {
  const bed = noiseBed(context)
  return {
    sample: (time, progress) => attack(time, 0.012) * (1 - progress) ** 2.2 * bed(1 - progress),
    pan: (progress) => 0.5 * progress,
    effects: [reverb(0.1, 0.45)],
  }
}

export function riser(context: SfxContext): SfxRecipe {
  const { ratio, intensity } = context
  const bed = noiseBed(context)
  const tone = new Sawtooth()
  const filter = new StateVariableFilter(SFX_RATE)
  const peak = 0.92
  return {
    sample(_time, progress) {
      const rise = Math.min(1, progress / peak)
      const level =
        progress < peak ? rise ** 2.2 : Math.cos(((progress - peak) / (1 - peak)) * (Math.PI / 2)) ** 2
      // Two octaves up, from 110 to 440 Hz before the ratio. The exponent makes equal steps of
      // progress sound like equal intervals.
      const hertz = 110 * ratio * 2 ** (2 * rise)
      // The oscillator takes its step in turns per sample, hence the division by the rate. The
      // cutoff opens from 2 to 8 times the pitch, here from 220 to 3520 Hz.
      const note = filter.lowPass(tone.next(hertz / SFX_RATE), hertz * (2 + 6 * rise), 0.3)
      return level * (0.35 * (0.4 + 0.6 * intensity) * note + 0.6 * bed(rise))
    },
    pan: (progress) => 0.6 * progress - 0.3,
    effects: [reverb(0.18 + 0.12 * intensity, 0.7)],
  }
}

export function downlifter(context: SfxContext): SfxRecipe {
  const { ratio, intensity } = context
  const bed = noiseBed(context)
  const tone = new Sawtooth()
  const filter = new StateVariableFilter(SFX_RATE)
  const sub = glide()
  return {
    sample(time, progress) {
      const level = attack(time, 0.002) * Math.exp(-3 * progress) * (1 - progress)
      const hertz = 110 * ratio * 2 ** (1 - 2.5 * progress)
      // The pitch falls from 220 to about 39 Hz, but the factor grows from 2 to 8, so the cutoff
      // only goes from 440 to about 311 Hz and the low end keeps its overtones.
      const note = filter.lowPass(tone.next(hertz / SFX_RATE), hertz * (2 + 6 * progress), 0.3)
      const boom = 0.6 * intensity * sine(sub(90 * ratio * 2 ** (-2 * progress)))
      return level * (0.35 * (0.4 + 0.6 * intensity) * note + 0.6 * bed(1 - progress) + boom)
    },
    pan: (progress) => 0.3 - 0.6 * progress,
    effects: [reverb(0.18 + 0.12 * intensity, 0.7)],
  }
}

export function swell({ ratio, bright, intensity, random }: SfxContext): SfxRecipe {
  const filter = new StateVariableFilter(SFX_RATE)
  // A root, its fifth, its octave and a second root 0.6% higher. Each is then moved by up to 0.3%
  // either way, so the voices drift against each other.
  const voices = [1, 1.5, 2, 1.006].map((interval) => ({
    hertz: 110 * ratio * interval * (0.997 + 0.006 * random()),
    saw: new Sawtooth(random()),
  }))
  const peak = 0.85
  return {
    sample(_time, progress) {
      const rise = Math.min(1, progress / peak)
      const level =
        progress < peak ? rise ** 2 : Math.cos(((progress - peak) / (1 - peak)) * (Math.PI / 2)) ** 2
      const chord =
        voices.reduce((sum, voice) => sum + voice.saw.next(voice.hertz / SFX_RATE), 0) / voices.length
      // Opens by equal ratios, not equal steps: at a brightness of 0.5 it goes from 300 to 4000 Hz
      // and passes about 1095 Hz halfway up.
      const cutoff = 300 * ((1500 + 5000 * bright) / 300) ** rise
      return level * filter.lowPass(chord, cutoff, 0.2 + 0.3 * intensity)
    },
    pan: (progress) => 0.2 * sine(progress),
    effects: [reverb(0.25 + 0.1 * intensity, 0.8)],
  }
}

export function shimmer({ ratio, bright, intensity, random }: SfxContext): SfxRecipe {
  const partials = Array.from({ length: 6 }, () => ({
    hertz: (2000 + 3000 * random()) * (0.6 + 0.8 * bright) * ratio,
    rate: 4 + 5 * random(),
    offset: random(),
  }))
  return {
    sample(time, progress) {
      // Fades over the first and last quarter; at a progress of 0.125 the edge is 0.5, and so is
      // the window.
      const edge = Math.min(1, 4 * progress, 4 * (1 - progress))
      const window = 0.5 - 0.5 * Math.cos(Math.PI * edge)
      let sum = 0
      for (const { hertz, rate, offset } of partials) {
        // Each partial swells between 0.2 and 1 at its own rate and offset, so they don't pulse
        // together.
        sum += sine(hertz * time) * (0.6 + 0.4 * sine(rate * time + offset))
      }
      return (attack(time, 0.004) * window * sum) / partials.length
    },
    pan: (progress) => 0.5 * sine(1.5 * progress),
    effects: [
      { type: 'delay', params: { timeMs: 180, feedback: 0.35, mix: 0.2 } },
      reverb(0.3 + 0.15 * intensity, 0.85, 0.2),
    ],
  }
}

/** Broken pieces of tones and noise. */
export function glitch({ seconds, ratio, intensity, random }: SfxContext): SfxRecipe {
  const kinds = ['tone', 'crushed', 'double'] as const
  const pieces: { start: number; end: number; hertz: number; hold: number; gain: number; kind: string }[] = []
  // Each piece starts where the last one ended, so there are no gaps. The last is cut at the full
  // length, which also ends the loop.
  for (let start = 0; start < seconds; start = lastOf(pieces).end) {
    const end = start + 0.015 + 0.05 * random()
    const hertz = (200 + 2800 * random()) * ratio
    const hold = 2 + Math.floor(14 * random())
    const gain = 0.5 + 0.5 * random()
    const isSilent = random() < 0.3 * (1 - intensity)
    const sounding = kinds[Math.floor(random() * kinds.length)]!
    // The first piece is a tone, so the sound never opens with silence. Silence becomes rarer with
    // intensity: a chance of 30% at 0, none at 1.
    const kind = start === 0 ? 'tone' : isSilent ? 'silence' : sounding
    pieces.push({ start, end: Math.min(seconds, end), hertz, hold, gain, kind })
  }
  let current = 0
  let count = 0
  let held = 0
  const soundOf = ({ kind, hertz, hold }: (typeof pieces)[number], time: number) => {
    switch (kind) {
      case 'tone':
        return 0.6 * saw(hertz * time)
      case 'crushed':
        // Draws a new value every `hold` samples, rounded to quarters between -1 and 1. Count and
        // value are shared by the crushed pieces, so one may begin with the value that an earlier
        // one left.
        if (count++ % hold === 0) held = Math.round(4 * (2 * random() - 1)) / 4
        return held
      case 'double':
        return sine(2 * hertz * time)
      default:
        return 0
    }
  }
  return {
    sample(time) {
      // Only moves forward, so an earlier time would still get the later piece. It stops at the
      // last piece, whose edge is 0 once its end has passed.
      while (current < pieces.length - 1 && time >= pieces[current]!.end) current++
      const piece = pieces[current]!
      const edge = Math.min(1, (time - piece.start) / 0.0005, Math.max(0, piece.end - time) / 0.0005)
      return edge * piece.gain * soundOf(piece, time - piece.start)
    },
    pan: (progress) => 0.4 * sine(7 * progress),
  }
}
