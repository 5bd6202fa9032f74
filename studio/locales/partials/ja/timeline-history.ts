/**
 * Japanese messages for undo and redo that run into later changes from another timeline. The
 * Refused pair sends the user to {{timeline}} first; the Over pair reports that those changes were
 * undone or replaced along with the step.
 */
export default {
  timelineHistory: {
    undoRefused:
      '取り消しはここまでです。この操作のあとに{{timeline}}で加えた変更が、このタイムラインにも反映されています。先に{{timeline}}でその変更を取り消してください。',
    redoRefused:
      'やり直しはここまでです。この操作を取り消したあとに{{timeline}}で加えた変更が、このタイムラインにも反映されています。先に{{timeline}}でその変更を取り消してください。',
    undoOver:
      '取り消しました。そのあとに{{timeline}}で加えた変更は、あちらでは取り消せなくなったため、ここで一緒に取り消しました。',
    redoOver:
      'やり直しました。この操作を取り消したあとに{{timeline}}で加えた変更は、あちらでは取り消せなくなり、この操作に置き換わりました。',
    mainTimeline: 'メインタイムライン',
    anotherTimeline: '削除されたタイムライン',
  },
}
