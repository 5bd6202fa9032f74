import * as files from './english-files'
import { mergeTexts } from './text-tree'

/** All English texts. Their keys are those that `translate` takes. */
export default mergeTexts(Object.values(files))

declare module '@/base/translate' {
  interface EnglishTexts {
    files: (typeof files)[keyof typeof files]
  }
}
