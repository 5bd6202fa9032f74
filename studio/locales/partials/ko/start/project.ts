/**
 * Korean notices for a project that was repaired, changed elsewhere, replaced, lost or damaged.
 * fileGone and fileDamaged quote the label of the control that saves again, so both wordings must
 * match.
 */
export default {
  project: {
    repaired: '프로젝트를 여는 동안 복구했습니다',
    planUnreadable: '이 프로젝트의 플랜을 읽지 못했습니다',
    planKept: '플랜은 프로젝트에 그대로 남아 있습니다.',
    otherVersion: '{{name}}(다른 변경 사항)',
    changedTwice: '다른 프로그램이 이 프로젝트의 같은 부분을 변경했습니다',
    otherVersionKept: '그 버전은 ‘{{name}}’ 프로젝트로 보관했습니다.',
    olderCopy: '이 프로젝트의 파일이 이전 사본으로 바뀌었습니다',
    olderCopyKept: '작업 내용은 그대로입니다. 사본은 ‘{{name}}’ 프로젝트로 보관했습니다.',
    fileGone:
      '‘{{name}}’ 프로젝트의 파일이 사라졌습니다. 작업 내용은 그대로 있습니다. ‘저장하지 못함. 다시 시도’를 누르면 새로 저장합니다.',
    fileDamaged:
      '‘{{name}}’ 프로젝트의 파일이 손상되었습니다. 작업 내용은 그대로 있습니다. ‘저장하지 못함. 다시 시도’를 누르면 새로 저장합니다. 손상된 파일은 옆에 남겨 둡니다.',
  },
}
