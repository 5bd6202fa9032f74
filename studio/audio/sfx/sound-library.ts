/*
 * Holds the catalogue of ready-made sounds as plain data; no sample is rendered here. Each entry
 * lists layers, which are settings for the effect renderer with an optional start and gain. Four
 * small helpers, one for each category, add the category and the role that belongs to it, so an
 * entry states just its id, name, tags and layers. A map built from the finished list finds a
 * sound again by its id.
 */
import type { SoundRole } from '@quobrix/agent-core/fields'
import type { SoundEffectSettings } from './sound-effects'

/** A sound of the library: one or more effects together. */
export interface LibrarySound {
  /**
   * Also the key of the lookup below and the name of the MP3 file, so it must be unique and fit
   * for a file name. Renaming one breaks the lookup for assets that carry the old id.
   */
  id: string
  name: string
  /**
   * Set by the helper that makes the entry, together with `role`.
   */
  category: 'transitions' | 'impacts' | 'interface' | 'accents'
  tags: readonly string[]
  role: SoundRole
  /**
   * Summed into one mix, so their order does not matter for timing; `at` alone places them. An
   * empty list cannot be mixed.
   */
  layers: readonly LibraryLayer[]
}

/**
 * A layer without `at` starts with the sound, and one without `gainDb` keeps the level of its
 * render.
 */
interface LibraryLayer extends SoundEffectSettings {
  /** Seconds. */
  at?: number
  /**
   * Counts on top of the peak that intensity has already given the layer. The click of `page-turn`
   * has the default intensity 0.7, so it peaks at -2.5 dB and its gain of -9 brings it to -11.5
   * dB.
   */
  gainDb?: number
}

/**
 * Every layer names its seed, because the seed decides the exact samples: changing one changes how
 * a known sound comes out. Seeds differ from layer to layer except in `alert` and `success`, whose
 * two blips share one. In `alert` the settings are equal too, so the same blip is heard twice, 0.2
 * seconds apart. Layers may outlast each other: in `page-turn` the swoosh lasts 0.32 seconds while
 * the click enters at 0.28. The helpers stand further down, which works because function
 * declarations are hoisted.
 */
export const soundLibraryCatalogue: readonly LibrarySound[] = [
  transition(
    'whoosh-soft',
    'Soft whoosh',
    ['air', 'pass', 'gentle'],
    [{ kind: 'whoosh', durationSeconds: 1, brightness: 0.2, intensity: 0.4, seed: 11 }],
  ),
  transition(
    'whoosh-fast',
    'Fast whoosh',
    ['air', 'pass', 'quick', 'swipe'],
    [{ kind: 'whoosh', durationSeconds: 0.45, brightness: 0.7, seed: 12 }],
  ),
  transition(
    'whoosh-heavy',
    'Heavy whoosh',
    ['air', 'low', 'big', 'camera'],
    [
      { kind: 'whoosh', durationSeconds: 1.1, pitch: -9, brightness: 0.35, intensity: 0.9, seed: 13 },
      { kind: 'whoosh', durationSeconds: 1.1, brightness: 0.6, gainDb: -7, seed: 14 },
    ],
  ),
  transition(
    'swipe',
    'Swipe',
    ['slide', 'page', 'quick'],
    [{ kind: 'swoosh-out', durationSeconds: 0.3, brightness: 0.65, seed: 15 }],
  ),
  transition(
    'page-turn',
    'Page turn',
    ['paper', 'book', 'slide'],
    [
      { kind: 'swoosh-in', durationSeconds: 0.32, brightness: 0.9, intensity: 0.3, seed: 16 },
      { kind: 'click', at: 0.28, gainDb: -9, brightness: 0.2, seed: 17 },
    ],
  ),
  transition(
    'rise-short',
    'Short rise',
    ['build', 'tension', 'up'],
    [{ kind: 'riser', durationSeconds: 1.2, seed: 18 }],
  ),
  transition(
    'rise-long',
    'Long rise',
    ['build', 'tension', 'up', 'drop'],
    [
      { kind: 'riser', durationSeconds: 4, intensity: 0.9, seed: 19 },
      { kind: 'swell', durationSeconds: 4, gainDb: -8, seed: 20 },
    ],
  ),
  transition(
    'swell-warm',
    'Warm swell',
    ['chord', 'reveal', 'gentle'],
    [{ kind: 'swell', durationSeconds: 2.4, brightness: 0.3, seed: 21 }],
  ),
  transition(
    'reverse-hit',
    'Reverse hit',
    ['suck', 'cut', 'up'],
    [{ kind: 'swoosh-in', durationSeconds: 0.9, pitch: -5, intensity: 0.9, seed: 22 }],
  ),
  impact(
    'hit-deep',
    'Deep hit',
    ['boom', 'trailer', 'logo'],
    [
      { kind: 'hit', pitch: -4, intensity: 0.9, seed: 31 },
      { kind: 'sub-boom', gainDb: -3, seed: 32 },
    ],
  ),
  impact(
    'hit-tight',
    'Tight hit',
    ['punch', 'cut', 'beat'],
    [{ kind: 'hit', durationSeconds: 0.5, brightness: 0.7, intensity: 0.4, seed: 33 }],
  ),
  impact(
    'boom-sub',
    'Sub boom',
    ['low', 'rumble', 'drop'],
    [{ kind: 'sub-boom', durationSeconds: 2.2, intensity: 0.9, seed: 34 }],
  ),
  impact(
    'boom-shimmer',
    'Logo boom',
    ['logo', 'reveal', 'sparkle'],
    [
      { kind: 'sub-boom', durationSeconds: 2, seed: 35 },
      { kind: 'hit', gainDb: -4, seed: 36 },
      { kind: 'shimmer', at: 0.05, durationSeconds: 1.9, gainDb: -13, seed: 37 },
    ],
  ),
  impact(
    'drop-down',
    'Drop',
    ['fall', 'down', 'power off'],
    [{ kind: 'downlifter', durationSeconds: 1.8, intensity: 0.8, seed: 38 }],
  ),
  impact(
    'stomp',
    'Stomp',
    ['foot', 'double', 'beat'],
    [
      { kind: 'hit', durationSeconds: 0.5, pitch: -3, brightness: 0.2, seed: 39 },
      { kind: 'hit', at: 0.16, durationSeconds: 0.5, pitch: -1, brightness: 0.3, gainDb: -3, seed: 40 },
    ],
  ),
  control(
    'click-soft',
    'Soft click',
    ['button', 'press', 'mouse'],
    [{ kind: 'click', brightness: 0.25, intensity: 0.4, seed: 51 }],
  ),
  control(
    'click-sharp',
    'Sharp click',
    ['button', 'press', 'mouse'],
    [{ kind: 'click', brightness: 0.8, seed: 52 }],
  ),
  control(
    'click-double',
    'Double click',
    ['mouse', 'open'],
    [
      { kind: 'click', seed: 53 },
      { kind: 'click', at: 0.11, gainDb: -1, seed: 54 },
    ],
  ),
  control(
    'switch',
    'Switch',
    ['toggle', 'on', 'off'],
    [
      { kind: 'click', pitch: -5, seed: 55 },
      { kind: 'click', at: 0.045, pitch: 3, gainDb: -4, seed: 56 },
    ],
  ),
  control('pop', 'Pop', ['bubble', 'appear'], [{ kind: 'pop', seed: 57 }]),
  control(
    'pop-high',
    'High pop',
    ['bubble', 'appear', 'small'],
    [{ kind: 'pop', pitch: 7, brightness: 0.6, seed: 58 }],
  ),
  control('pop-low', 'Low pop', ['bubble', 'close', 'disappear'], [{ kind: 'pop', pitch: -7, seed: 59 }]),
  control(
    'message',
    'Message',
    ['notification', 'chat', 'arrive'],
    [
      { kind: 'blip', brightness: 0.15, seed: 60 },
      { kind: 'pop', at: 0.02, pitch: 12, gainDb: -9, seed: 61 },
    ],
  ),
  control(
    'alert',
    'Alert',
    ['notification', 'warning', 'attention'],
    [
      { kind: 'blip', brightness: 0.7, pitch: 3, seed: 62 },
      { kind: 'blip', at: 0.2, brightness: 0.7, pitch: 3, seed: 62 },
    ],
  ),
  control(
    'success',
    'Success',
    ['done', 'confirm', 'check'],
    [
      { kind: 'blip', pitch: -5, brightness: 0.1, seed: 63 },
      { kind: 'blip', at: 0.12, pitch: 2, brightness: 0.1, seed: 63 },
      { kind: 'shimmer', at: 0.12, durationSeconds: 0.8, gainDb: -16, seed: 64 },
    ],
  ),
  control(
    'typing',
    'Typing',
    ['keyboard', 'text', 'write'],
    [{ kind: 'typewriter', durationSeconds: 2, intensity: 0.6, brightness: 0.35, seed: 65 }],
  ),
  control(
    'typing-fast',
    'Fast typing',
    ['keyboard', 'text', 'code'],
    [{ kind: 'typewriter', durationSeconds: 2, intensity: 1, brightness: 0.55, seed: 66 }],
  ),
  control(
    'shutter',
    'Camera shutter',
    ['photo', 'snap', 'screenshot'],
    [
      { kind: 'click', pitch: -7, brightness: 0.9, durationSeconds: 0.08, seed: 67 },
      { kind: 'swoosh-out', at: 0.02, durationSeconds: 0.09, brightness: 0.9, gainDb: -10, seed: 68 },
      { kind: 'click', at: 0.1, pitch: -3, brightness: 0.7, gainDb: -2, seed: 69 },
    ],
  ),
  accent('sparkle', 'Sparkle', ['magic', 'shine', 'star'], [{ kind: 'shimmer', brightness: 0.8, seed: 81 }]),
  accent(
    'twinkle',
    'Twinkle',
    ['magic', 'small', 'star'],
    [{ kind: 'shimmer', durationSeconds: 0.7, pitch: 5, brightness: 0.6, seed: 82 }],
  ),
  accent(
    'glitch-short',
    'Short glitch',
    ['digital', 'error', 'cut'],
    [{ kind: 'glitch', durationSeconds: 0.3, seed: 83 }],
  ),
  accent(
    'glitch-long',
    'Long glitch',
    ['digital', 'error', 'broken'],
    [{ kind: 'glitch', durationSeconds: 1.2, intensity: 0.5, seed: 84 }],
  ),
  accent(
    'power-up',
    'Power up',
    ['start', 'charge', 'technology'],
    [
      { kind: 'riser', durationSeconds: 1, pitch: 5, brightness: 0.7, seed: 85 },
      { kind: 'blip', at: 0.92, pitch: 7, gainDb: -6, seed: 86 },
    ],
  ),
]

/**
 * Built once when the module loads. Of two sounds with the same id the later would silently
 * replace the earlier, while both stayed in the catalogue.
 */
const soundById = new Map(soundLibraryCatalogue.map((sound) => [sound.id, sound]))

/** The sound that an asset was imported from. */
export function librarySoundOf(sourceId: string | undefined): LibrarySound | undefined {
  // An id that is not in the catalogue gives undefined, so callers must be ready for assets that
  // came from elsewhere.
  return soundById.get(sourceId ?? '')
}

/**
 * The order of the arguments matters: id and name are both strings, so swapping them still
 * compiles.
 */
type SoundFacts = [id: string, name: string, tags: readonly string[], layers: readonly LibraryLayer[]]

/**
 * Category and role are fixed as a pair here, so that entries of one category cannot drift apart
 * in their role.
 */
function transition(...sound: SoundFacts): LibrarySound {
  return makeSound('transitions', 'whoosh', sound)
}

function impact(...sound: SoundFacts): LibrarySound {
  return makeSound('impacts', 'impact', sound)
}

/**
 * The category is called `interface`, a reserved word that cannot name a function, and its role is
 * `ui`.
 */
function control(...sound: SoundFacts): LibrarySound {
  return makeSound('interface', 'ui', sound)
}

/**
 * These take the general role `sfx`, where the other three helpers give a more specific one.
 */
function accent(...sound: SoundFacts): LibrarySound {
  return makeSound('accents', 'sfx', sound)
}

/**
 * Unpacks the tuple into named fields. The layers are passed on as given, without defaults or
 * limits, which are applied when the sound is rendered.
 */
function makeSound(
  category: LibrarySound['category'],
  role: SoundRole,
  [id, name, tags, layers]: SoundFacts,
): LibrarySound {
  return { id, name, category, tags, role, layers }
}
