/**
 * Holds short, general Chinese words; common.cancel, for example, finds 取消.
 */
export default {
  common: {
    cancel: '取消',
    close: '关闭',
    color: '颜色',
    delete: '删除',
    mixed: '混合',
    more: '更多',
    retry: '重试',
    tryAgain: '请重试。',
    apply: '应用',
  },
}
