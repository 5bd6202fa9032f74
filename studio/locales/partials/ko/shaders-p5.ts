/**
 * Korean text for option labels and for importing shaders, from checking through to source and
 * licence.
 */
export const shaderEditor = { field: { optionLabel: '{{value}}의 레이블' } }

/**
 * error means the checks passed but nothing is drawn, while refused counts the problems found.
 */
export const shaderImport = {
  tile: '셰이더 가져오기…',
  status: {
    checking: '확인 중…',
    ready: '사용 가능',
    refused_one: '거부됨: 문제 {{count}}개',
    refused_other: '거부됨: 문제 {{count}}개',
    error: '검사는 통과했지만 그려지지 않습니다.',
  },
  imported: {
    claim: '{{site}}에서 가져옴',
    body: '라이선스: {{license}}.',
    unknownLicense: '알 수 없음',
    again: '다시 가져오기…',
  },
  byAuthor: '제작: {{author}}.',
}

export default { shaderEditor, shaderImport }
