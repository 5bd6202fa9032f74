import { User } from 'lucide'
import { useState } from 'react'
import { createIcon } from '@/ui/kit/icon'
import './account-avatar.css'

const PersonIcon = createIcon(User, 'PersonIcon')

interface AccountAvatarProps {
  name: string
  email?: string
  /** The address of a picture. */
  image?: string
}

/** The person's picture, else their initials. */
export function AccountAvatar({ name, email = '', image }: AccountAvatarProps) {
  const [failedImage, setFailedImage] = useState<string>()
  const initials = initialsOf(name, email)
  return (
    <span className="quobrix-account-avatar" aria-hidden="true">
      {image && image !== failedImage ? (
        <img
          src={image}
          alt=""
          crossOrigin="anonymous"
          referrerPolicy="no-referrer"
          onError={() => setFailedImage(image)}
        />
      ) : (
        initials || <PersonIcon size={16} />
      )}
    </span>
  )
}

/** Of the first and the last name, else the first letter of the address. */
function initialsOf(name: string, email: string): string {
  const words = name.trim().split(/\s+/)
  const letters = [words[0], words.length > 1 ? words.at(-1) : ''].map((word) => [...(word ?? '')][0] ?? '')
  return (letters.join('') || ([...email.trim()][0] ?? '')).toLocaleUpperCase()
}
