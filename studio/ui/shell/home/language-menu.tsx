/*
 * Shows the interface language and lets the person pick another. The language is kept outside
 * React: the menu subscribes to it, and a choice only calls `setInterfaceLanguage`. The ticked
 * item therefore follows the language in force and not the click.
 */
import { ChevronUp, Globe } from 'lucide'
import { useSyncExternalStore } from 'react'
import { notices } from '@/base/notices'
import { interfaceLanguage, onLanguageChange } from '@/base/translate'
import { SUPPORTED_LANGUAGES } from '@/locales/languages'
import { setInterfaceLanguage } from '@/locales/runtime'
import { Button, type ButtonProps } from '@/ui/kit/button'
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
const OpenIcon = createIcon(ChevronUp, 'OpenIcon')

type Variant = 'compact' | 'sidebar' | 'wide'

/**
 * `satisfies` demands an entry for each variant and checks it against the button's props, yet
 * keeps the exact values as types.
 */
const TRIGGER_BY_VARIANT = {
  compact: { variant: 'outline', size: 'icon' },
  sidebar: { variant: 'ghost', size: 'sm' },
  wide: { variant: 'outline', size: 'sm' },
} satisfies Record<Variant, ButtonProps>

/** `compact` shows only the language's short mark. */
export function LanguageMenu({ variant = 'compact' }: { variant?: Variant }) {
  const translate = useTranslate()
  // Draws again on any change of the language, also on one made from another place than this menu.
  const code = useSyncExternalStore(onLanguageChange, interfaceLanguage)
  // A code that is not in the list falls back to the first language for the trigger. In `compact`
  // the first two letters of the code show, so `en` reads EN.
  const current = SUPPORTED_LANGUAGES.find((language) => language.code === code) ?? SUPPORTED_LANGUAGES[0]!
  const choose = (next: string) => {
    // Nobody waits for this promise, so its failure is caught here and told in a notice.
    setInterfaceLanguage(next).catch(() => notices.error(translate('language.failed')))
  }
  // In the sidebar the trigger stands in the footer, so the menu opens upwards there.
  const isSidebar = variant === 'sidebar'
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          {...TRIGGER_BY_VARIANT[variant]}
          className="quobrix-language-trigger"
          data-menu={variant}
          aria-label={`${translate('language.ariaLabel')}: ${current.nativeName}`}
          data-tooltip={translate('language.label')}
        >
          {variant === 'compact' ? (
            current.code.slice(0, 2).toUpperCase()
          ) : (
            <>
              <GlobeIcon />
              <span>{current.nativeName}</span>
              <OpenIcon className="quobrix-language-chevron" />
            </>
          )}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        side={isSidebar ? 'top' : 'bottom'}
        align={isSidebar ? 'start' : 'end'}
        sideOffset={8}
      >
        <DropdownMenuRadioGroup value={code} onValueChange={choose}>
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
