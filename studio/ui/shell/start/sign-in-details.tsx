/*
 * Small pieces that decorate the sign-in screens: a ring around a control, a tip card and the
 * Google sign. The drawings are hidden from screen readers, so the text beside them has to carry
 * the meaning.
 */
import type { TextKey } from '@/base/translate'
import { useTranslate } from '@/ui/kit/use-translate'
import './sign-in-details.css'

/** Draws the eye to the next step. Stands inside the box that holds the control. */
export function AttentionRing({ rounding = '999px' }: { rounding?: string }) {
  // The caller passes the rounding of its own control; the default makes a pill.
  return <span className="quobrix-attention-ring" style={{ borderRadius: rounding }} aria-hidden="true" />
}

/** A remark beside the way on; what the text marks with `<b>` stands out. */
export function SignInTipCard({ textKey }: { textKey: TextKey }) {
  const translate = useTranslate()
  // The group in the pattern makes `split` keep the marked words: "Press", "Save" and "now" with
  // the middle one marked give three parts, the marked one at index 1. A text that begins with a
  // mark yields an empty first part, so marked words stay at odd indexes.
  const parts = translate(textKey).split(/<b>(.*?)<\/b>/)
  return (
    <p className="quobrix-sign-in-tip">
      <svg viewBox="0 0 16 16" width="16" height="16" aria-hidden="true">
        <circle cx="8" cy="8" r="8" fill="var(--accent-tint)" />
        <path
          d="m5 8.2 2 2 4-4.2"
          fill="none"
          stroke="var(--accent)"
          strokeWidth="1.5"
          strokeLinecap="round"
        />
      </svg>
      {/* Every second part was marked. */}
      <span>{parts.map((part, index) => (index % 2 === 1 ? <b key={part}>{part}</b> : part))}</span>
    </p>
  )
}

/**
 * Uses fixed colors instead of the theme's variables, so it looks the same in each theme.
 */
export function GoogleMark() {
  return (
    <svg viewBox="0 0 18 18" width="16" height="16" aria-hidden="true">
      <path
        fill="#4285f4"
        d="M17.64 9.2c0-.64-.06-1.25-.16-1.84H9v3.48h4.84a4.14 4.14 0 0 1-1.8 2.72v2.26h2.92c1.7-1.57 2.68-3.88 2.68-6.62z"
      />
      <path
        fill="#34a853"
        d="M9 18c2.43 0 4.47-.8 5.96-2.18l-2.92-2.26c-.8.54-1.84.86-3.04.86-2.34 0-4.32-1.58-5.03-3.7H.96v2.33A9 9 0 0 0 9 18z"
      />
      <path fill="#fbbc05" d="M3.97 10.72a5.4 5.4 0 0 1 0-3.44V4.95H.96a9 9 0 0 0 0 8.1l3.01-2.33z" />
      <path
        fill="#ea4335"
        d="M9 3.58c1.32 0 2.5.45 3.44 1.35l2.58-2.59A9 9 0 0 0 .96 4.95l3.01 2.33C4.68 5.16 6.66 3.58 9 3.58z"
      />
    </svg>
  )
}
