export interface InterfaceLanguage {
  code: string
  nativeName: string
  englishName: string
  /** The writing direction of the interface. */
  dir: 'ltr'
}

/** In the order of the language menus; the first one stands in for an unknown language. */
export const SUPPORTED_LANGUAGES: readonly InterfaceLanguage[] = [
  { code: 'en', nativeName: 'English', englishName: 'English', dir: 'ltr' },
  { code: 'es', nativeName: 'Español', englishName: 'Spanish', dir: 'ltr' },
  { code: 'fr', nativeName: 'Français', englishName: 'French', dir: 'ltr' },
  { code: 'de', nativeName: 'Deutsch', englishName: 'German', dir: 'ltr' },
  { code: 'pt-BR', nativeName: 'Português', englishName: 'Portuguese', dir: 'ltr' },
  { code: 'tr', nativeName: 'Türkçe', englishName: 'Turkish', dir: 'ltr' },
  { code: 'ja', nativeName: '日本語', englishName: 'Japanese', dir: 'ltr' },
  { code: 'ko', nativeName: '한국어', englishName: 'Korean', dir: 'ltr' },
  { code: 'zh', nativeName: '简体中文', englishName: 'Chinese (Simplified)', dir: 'ltr' },
]

/** Exact codes only. */
function isSupportedLanguage(code: string): boolean {
  return SUPPORTED_LANGUAGES.some((language) => language.code === code)
}

/** The interface language for any language tag: a regional variant gets its language, an unknown one English. */
export function resolveLanguage(tag: string | undefined): string {
  if (!tag) return 'en'
  if (isSupportedLanguage(tag)) return tag
  const primary = primarySubtag(tag)
  return SUPPORTED_LANGUAGES.find(({ code }) => primarySubtag(code) === primary)?.code ?? 'en'
}

function primarySubtag(tag: string): string {
  return tag.split('-', 1)[0]!.toLowerCase()
}
