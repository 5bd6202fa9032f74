/*
 * Puts the questions one after another and collects the chosen options in one object. The number
 * of answers so far picks the question, so there is no separate page counter. The last answer and
 * the skip button both end in `finish`, which hands over the answers and closes the flow.
 */
import { useState } from 'react'
import { keysIn } from '@/base/translate'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import type { OnboardingAnswers } from './onboarding-answers'
import { SignInPageLayout } from './sign-in-screens'
import './onboarding-flow.css'

/**
 * An `id` is both the key of the answer and a part of the text key, as in
 * `onboarding.makes.title`.
 */
const QUESTIONS = [
  {
    id: 'makes',
    options: keysIn('onboarding.makes', ['social', 'films', 'teaching', 'products', 'other']),
  },
  { id: 'experience', options: keysIn('onboarding.experience', ['new', 'some', 'professional']) },
] as const

interface OnboardingFlowProps {
  firstName: string
  onSubmit(answers: OnboardingAnswers): Promise<void>
  onClose(): void
}

/** One question a page; an answer leads on. */
export default function OnboardingFlow({ firstName, onSubmit, onClose }: OnboardingFlowProps) {
  const translate = useTranslate()
  const [answers, setAnswers] = useState<OnboardingAnswers>({})
  // No answer yet gives index 0, `makes`; one answer gives index 1, `experience`. The second
  // answer goes straight to `finish` and is never put into the state.
  const question = QUESTIONS[Object.keys(answers).length] ?? QUESTIONS[0]

  const finish = (given: OnboardingAnswers) => {
    // Not awaited, so the flow closes without waiting for the service; `onSubmit` has to deal with
    // its own failures.
    void onSubmit(given)
    onClose()
  }
  const answer = (option: string) => {
    const given = { ...answers, [question.id]: option }
    if (Object.keys(given).length === QUESTIONS.length) finish(given)
    else setAnswers(given)
  }

  return (
    <SignInPageLayout
      title={translate(`onboarding.${question.id}.title`)}
      description={translate(firstName ? 'onboarding.welcomeName' : 'onboarding.welcome', {
        name: firstName,
      })}
    >
      <ul className="quobrix-onboarding-options">
        {question.options.map(([option, key]) => (
          <li key={option}>
            <Button variant="secondary" size="lg" onClick={() => answer(option)}>
              {translate(key)}
            </Button>
          </li>
        ))}
      </ul>
      <Button variant="ghost" onClick={() => finish(answers)}>
        {translate('onboarding.skip')}
      </Button>
    </SignInPageLayout>
  )
}
