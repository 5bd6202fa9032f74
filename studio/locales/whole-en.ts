/*
 * Merges every export of english-files into one tree and tells the translate module, through types
 * alone, which texts exist.
 */
import * as files from './english-files'
import { mergeTexts } from './text-tree'

/** All English texts. Their keys are those that `translate` takes. */
export default mergeTexts(Object.values(files))

/**
 * Adds to interfaces of that module by declaration merging, so it does not have to import the
 * texts itself.
 */
declare module '@/base/translate' {
  interface EnglishTexts {
    /**
     * A union over all exports, so a new export of english-files widens it without an edit here.
     */
    files: (typeof files)[keyof typeof files]
  }
  /** German stands for them all. */
  interface TranslatedNames {
    /**
     * Importing within a type leaves nothing at run time, so no German text is loaded through
     * these lines.
     */
    agentFacts: typeof import('./partials/de/agent-facts').default
    audioEffects: typeof import('./partials/de/audio-effect-names').default
    captionStyles: typeof import('./partials/de/caption-style-names').default
    choices: typeof import('./partials/de/choice-names').default
    effects: typeof import('./partials/de/effect-names').default
    keys: typeof import('./partials/de/start/hotkeys').default
    properties: typeof import('./partials/de/property-texts').default
    shaderFaults: typeof import('./partials/de/shader-faults').default
  }
}
