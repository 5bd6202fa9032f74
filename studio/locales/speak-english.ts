import { installTranslator } from '@/base/translate'
import { findText } from './text-tree'
import texts from './whole-en'

// Programs and tests read English, and all of it from the first call on.
installTranslator({
  translate: (key) => findText(texts, key),
  language: () => 'en',
  onChange: () => () => {},
})
