// The icons that pages use, by name.
const files = import.meta.glob<string>(
  '../../../node_modules/lucide-static/icons/{align-center-horizontal,align-center-vertical,align-end-horizontal,align-end-vertical,align-horizontal-distribute-center,align-start-horizontal,align-start-vertical,align-vertical-distribute-center,arrow-down-to-line,arrow-left,arrow-up,arrow-up-to-line,audio-lines,blend,bookmark,bot,captions,chart-no-axes-column,check,chevron-down,chevron-right,circle,circle-alert,circle-dashed,circle-user-round,clapperboard,clock,code,component,copy,diamond,download,ellipsis,external-link,eye,eye-off,file,file-x,film,flip-horizontal-2,flip-vertical-2,fold-vertical,folder,folder-open,frame,gallery-vertical-end,gauge,globe,grid-3x3,grip-vertical,group,hand,hard-drive,hexagon,history,house,id-card,image,image-off,layers,layout-grid,layout-template,link,list,lock,lock-open,log-in,magnet,message-circle,mic,minus,mouse-pointer-2,move,move-horizontal,move-up-right,move-vertical,music,palette,panel-left,paperclip,pause,pen-tool,pencil,pin,play,plus,quote,redo-2,refresh-cw,repeat,route,rows-2,ruler,save,scan,scissors,search,settings,shapes,skip-back,skip-forward,sparkles,spline,square,square-pen,star,step-back,step-forward,strikethrough,terminal,text-align-center,text-align-end,text-align-start,trash-2,triangle-alert,type,underline,undo-2,unfold-horizontal,unlink,users,volume-2,volume-x,wrench,x}.svg',
  { query: '?raw', import: 'default', eager: true },
)

export const icons: Record<string, string> = Object.fromEntries(
  Object.entries(files).map(([path, text]) => [
    path.slice(path.lastIndexOf('/') + 1, -4),
    text.slice(text.indexOf('>', text.indexOf('<svg')) + 1, text.lastIndexOf('</svg>')).replace(/\s*\n\s*/g, ''),
  ]),
)
