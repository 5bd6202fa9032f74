/**
 * Holds the Chinese texts under `settings`: maintenance actions, their outcomes and short update
 * notices. A dotted key walks the nesting, so settings.maintenance.title finds 媒体维护. Names in
 * double braces are placeholders and must keep their spelling; the _one and _other forms read
 * alike because the Chinese wording does not change with the number.
 */
export default {
  settings: {
    maintenance: {
      title: '媒体维护',
      clearCaches: '清除缓存',
      clearProxies: '删除代理',
      regenerateThumbnails: '重新生成缩略图',
      success: '{{action}}：完成',
      partial: '{{action}}：部分完成',
      failure: '{{action}}：失败',
    },
    feedback: {
      filesMissing: '以下素材的文件缺失：{{names}}。',
      noMediaNeededUpdating: '没有需要更新的素材。',
      completedForItems_one: '{{action}}：已完成 {{count}} 项。',
      completedForItems_other: '{{action}}：已完成 {{count}} 项。',
      couldntProcessItems_one: '{{action}}：{{count}} 项失败{{detail}}',
      couldntProcessItems_other: '{{action}}：{{count}} 项失败{{detail}}',
      partialOutcome: '{{action}}：已完成 {{succeeded}}/{{total}}。失败：{{failed}}',
    },
    toasts: {
      itemsUpdated_one: '已更新 {{count}} 项',
      itemsUpdated_other: '已更新 {{count}} 项',
      itemsUpdatedFailed_one: '已更新 {{count}} 项。失败：{{failed}}',
      itemsUpdatedFailed_other: '已更新 {{count}} 项。失败：{{failed}}',
    },
  },
}
