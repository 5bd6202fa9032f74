import type { SolidMember } from '../pass/records'
import type { MemberRequest } from './model-member'

export async function buildSolidSceneMember(_request: MemberRequest): Promise<SolidMember | null> {
  return null
}
