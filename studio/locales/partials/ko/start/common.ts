/**
 * Korean action words; retry is a bare label, tryAgain a sentence.
 */
export default {
  common: {
    cancel: '취소',
    close: '닫기',
    color: '색상',
    delete: '삭제',
    mixed: '혼합',
    more: '더 보기',
    retry: '다시 시도',
    tryAgain: '다시 시도하세요.',
    apply: '적용',
  },
}
