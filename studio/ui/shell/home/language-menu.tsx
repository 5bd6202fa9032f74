import { Globe } from 'lucide'
import { useSyncExternalStore } from 'react'
import { notices } from '@/base/notices'
import { interfaceLanguage, onLanguageChange } from '@/base/translate'
import { SUPPORTED_LANGUAGES } from '@/locales/languages'
import { setInterfaceLanguage } from '@/locales/runtime'
import { Button } from '@/ui/kit/button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './language-menu.css'

const GlobeIcon = createIcon(Globe, 'GlobeIcon')

export function LanguageMenu() {
  const translate = useTranslate()
  const code = useSyncExternalStore(onLanguageChange, interfaceLanguage)
  const current = SUPPORTED_LANGUAGES.find((language) => language.code === code) ?? SUPPORTED_LANGUAGES[0]!
  const choose = (next: string) => {
    setInterfaceLanguage(next).catch(() => notices.error(translate('language.failed')))
  }
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="sm" aria-label={translate('language.ariaLabel')}>
          <GlobeIcon />
          <span>{current.nativeName}</span>
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="start" sideOffset={8}>
        <DropdownMenuRadioGroup value={current.code} onValueChange={choose}>
          {SUPPORTED_LANGUAGES.map((language) => (
            <DropdownMenuRadioItem key={language.code} value={language.code} className="quobrix-language">
              <span lang={language.code}>{language.nativeName}</span>
              <small>{language.englishName}</small>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
