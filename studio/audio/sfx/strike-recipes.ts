/*
 * Makes short struck sounds one sample at a time. Each recipe makes its oscillators and filters
 * once, then returns a function that turns a time in seconds into a sample, mostly a falling or
 * rising tone plus filtered noise under exponential decays. Filters and gliding phases carry over
 * from sample to sample, so a recipe has to be sampled in order of time and built anew for another
 * run. The click and the typewriter share one generator of ticks.
 */
import { StateVariableFilter } from '../music/state-variable-filter'
import { attack, glide, reverb, SFX_RATE, type SfxContext, type SfxRecipe, saw, sine } from './recipe'

const LAST_KEYSTROKE = 0.06
const THUNK_EVERY = 8

export function hit({ ratio, bright, intensity, random }: SfxContext): SfxRecipe {
  const turns = glide()
  const filter = new StateVariableFilter(SFX_RATE)
  // The time in which the body falls to about 37%: at full intensity 0.3 s, varied to between
  // 0.255 and 0.345 s.
  const length = (0.1 + 0.2 * intensity) * (0.85 + 0.3 * random())
  const drive = 1 + intensity
  return {
    sample(time) {
      // The pitch drops from 160 Hz towards 50 Hz, before the ratio; after 0.03 s it is near 90
      // Hz. As it changes with each sample, the phase has to be summed up by the glide instead of
      // being worked out from the time.
      const body = sine(turns((50 + 110 * Math.exp(-time / 0.03)) * ratio)) * Math.exp(-time / length)
      const slap = filter.lowPass(2 * random() - 1, 2000 + 8000 * bright, 0.1) * 1.2 * Math.exp(-time / 0.012)
      // Dividing by tanh(drive) maps a full input of 1 back to 1, so more drive thickens the sound
      // without raising its ceiling much.
      return Math.tanh((0.6 * body + slap) * attack(time, 0.0008) * drive) / Math.tanh(drive)
    },
    effects: [reverb(0.05 + 0.08 * bright, 0.45)],
  }
}

export function subBoom({ seconds, ratio, bright, intensity, random }: SfxContext): SfxRecipe {
  const turns = glide()
  const filter = new StateVariableFilter(SFX_RATE)
  return {
    sample(time, progress) {
      const body = sine(turns((36 + 60 * Math.exp(-time / 0.07)) * ratio)) * Math.exp((-3.5 * time) / seconds)
      const thud = filter.lowPass(2 * random() - 1, 250 + 900 * bright, 0.1) * Math.exp(-time / 0.05)
      const drive = 1.2 + intensity
      // The fade stands outside the tanh, so it brings the end to exactly zero however hard the
      // body is driven.
      return (
        (Math.tanh((body + 0.8 * thud) * drive) / Math.tanh(drive)) * attack(time, 0.002) * (1 - progress)
      )
    },
    effects: [reverb(0.12 + 0.1 * intensity, 0.75, 0.6)],
  }
}

/** A bubble that bursts upward. */
export function pop({ seconds, ratio, bright, random }: SfxContext): SfxRecipe {
  const turns = glide()
  const spread = 0.92 + 0.16 * random()
  return {
    sample(time) {
      const hertz = (260 + 640 * (1 - Math.exp(-time / 0.018))) * ratio * spread
      const phase = turns(hertz)
      // The overtone reads the same phase doubled, so it stays an exact octave above while the
      // pitch climbs.
      const tone = sine(phase) + 0.35 * bright * sine(2 * phase)
      return tone * attack(time, 0.0012) * Math.exp(-time / (0.2 * seconds))
    },
  }
}

export function click(context: SfxContext): SfxRecipe {
  const stroke = openClick(context, { hertz: 2400 * context.ratio, bright: context.bright })
  return { sample: (time) => stroke(time) }
}

export function typewriter(context: SfxContext): SfxRecipe {
  const { seconds, ratio, bright, intensity, random } = context
  const strokes: { start: number; end: number; gain: number; sound(time: number): number }[] = []
  // The lower bound of 0.006 lets even a very short sound get one stroke at 0.005. Otherwise no
  // stroke starts in the last 0.06 s, which leaves room for the longest one of 0.05 s.
  for (let start = 0.005; start < Math.max(0.006, seconds - LAST_KEYSTROKE); ) {
    const isThunk = strokes.length % THUNK_EVERY === THUNK_EVERY - 1
    const hertz = (isThunk ? 900 : 1800) * ratio * (0.85 + 0.3 * random())
    const gain = isThunk ? 1 : 0.6 + 0.4 * random()
    const sound = openClick(context, { hertz, bright: isThunk ? bright / 2 : bright })
    strokes.push({ start, end: start + (isThunk ? 0.05 : 0.03), gain, sound })
    // At full intensity the gap is 0.036 to 0.084 s, so a thunk of 0.05 s can run into the next
    // stroke; this is why the strokes are summed.
    start += (0.11 - 0.05 * intensity) * (0.6 + 0.8 * random())
  }
  return {
    sample(time) {
      let sum = 0
      for (const { start, end, gain, sound } of strokes) {
        // The last 4 ms ramp down to zero, so that cutting a stroke off makes no click.
        if (time >= start && time < end) sum += gain * Math.min(1, (end - time) / 0.004) * sound(time - start)
      }
      return sum
    },
    pan: (progress) => 0.5 * progress - 0.25,
    effects: [reverb(0.08, 0.3, 0.6)],
  }
}

/** Two short notes, as of a message that arrives. */
export function blip({ seconds, ratio, bright, intensity, random }: SfxContext): SfxRecipe {
  const intervals = [1.5, 4 / 3, 2, 0.75]
  const change = Math.min(0.07, 0.4 * seconds)
  const interval = intervals[Math.floor(random() * intervals.length)]!
  const notes = [
    { start: 0, end: change, hertz: 880 * ratio },
    { start: change, end: Math.min(0.16, seconds), hertz: 880 * ratio * interval },
  ]
  return {
    sample(time) {
      // Ends are exclusive, so at the moment of change only the second note matches.
      const note = notes.find(({ start, end }) => time >= start && time < end)
      if (!note) return 0
      const since = time - note.start
      const turns = note.hertz * since
      const timbre = (1 - bright) * sine(turns) + bright * 0.5 * saw(turns)
      return timbre * attack(since, 0.002) * Math.exp(-since / 0.05) * Math.min(1, (note.end - time) / 0.004)
    },
    effects: [{ type: 'delay', params: { timeMs: 90, feedback: 0.25, mix: 0.15 * intensity } }],
  }
}

/** A dry tick with a little of the thing that was struck. */
function openClick(
  { random }: SfxContext,
  { hertz, bright }: { hertz: number; bright: number },
): (time: number) => number {
  // Each stroke owns its filter, so overlapping strokes don't disturb each other's state.
  const filter = new StateVariableFilter(SFX_RATE)
  return (time) => {
    const tick = filter.bandPass(2 * random() - 1, hertz * (1 + bright), 0.35) * Math.exp(-time / 0.0035)
    const wood = 0.4 * sine(0.5 * hertz * time) * Math.exp(-time / 0.007)
    return (2 * tick + wood) * attack(time, 0.0004)
  }
}
