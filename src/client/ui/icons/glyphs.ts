/**
 * Which drawing stands for each icon. A name is one of Tabler's outlines; `=` gives a drawing with another name
 * than the icon's own. An icon ending in "-fill" shows the filled form of its drawing, one ending in "-bold" a
 * heavier line.
 */

/** The client's own symbols by group: `:desk/star` is "star" in "desk". */
export const symbols = {
  desk: `account=user-circle card=id cloud_download=cloud-download dashboard=dashboard features=rocket
    gifts-solid=gift-fill list=layout-list progress=progress projects-fill=layout-grid-fill projects=layout-grid
    scripts-fill=file-fill scripts=file star-fill star tv=device-tv`,
  ui: `app=external-link at avatar=user-circle block=square-rounded check-square-offset=checkbox check
    close-thin=x close=x commands=command day=sun edit=pencil envelope=mail follow=user-plus gift hamburger=menu-2
    hash info=info-circle line=minus link magic_wand=wand mask=masks-theater more=dots night=moon page=file palette
    paper_plane=send plus-thin=plus plus reload=refresh return=corner-down-left rocket_launch=rocket
    send sparkle-fill=sparkles-fill sparkle=sparkles spinner=loader-2 star-fill star status_spinner=loader-2
    target-bold=target ticket timer-fill=clock-hour-4-fill timer=clock-hour-4 trash user-fill user users-3=users-group
    users warn=alert-triangle x-bold=x inspector=layout-sidebar-right`,
  import_feedback: `1=mood-sad-2 2=mood-sad 3=mood-neutral 4=mood-smile 5=mood-happy`,
  arrow: `bend-down-right=corner-down-right collapse=arrows-diagonal-minimize-2 counter-clockwise=rotate-2
    down=arrow-down expand=arrows-diagonal fat-lines-down=arrow-big-down-lines in=login left-line=arrow-bar-to-left
    left-right=arrows-horizontal left=arrow-left out=logout right=arrow-right undo=arrow-back-up up=arrow-up`,
  beats: `act=bookmarks beat=square-rounded bible=book-2 board-fill=layout-kanban-fill board=layout-kanban
    book-open-fill=book-fill book-open=book character=user ext=trees filter-fill filter hash-s=hash hash
    images=photo inbox-fill=inbox inbox int=home-2 list move=arrows-move location=map-pin storylines=route
    world-fill=world world`,
  settings: `attention=alert-circle display-fill=device-desktop-fill display=device-desktop headers=layout-navbar
    layout=layout production=movie sign-out=logout-2 templates=template`,
  chevron: `down=chevron-down up=chevron-up`,
  sidebar: `audit-log=clipboard-list chart-pie collab=users comments-new-fill=message-circle-plus
    comments-new=message-circle-plus comments-fill=message-circle-fill comments=message-circle contents-fill=list contents=list desk=layout-dashboard
    doc-settings-fill=file-settings doc-settings=file-settings drafts-fill=copy-fill drafts=copy
    export=download focus=focus-centered history home-fill home nav=compass note-fill note outline=list-tree
    pin-fill pin reviews=checklist scenes=movie search settings-fill=settings share sidebar-off=layout-sidebar-left-collapse
    sidebar-simple=layout-sidebar sidebar=layout-sidebar stash-fill=stack-2-fill stash=stack-push
    status-fill=clipboard-fill status=clipboard-text support=help target track=chart-line unfocus=viewfinder-off
    view-settings=adjustments-horizontal`,
  "sidebar-snapshots": `hub=git-branch`,
  connection: `hdd=server offline=cloud-off ok=check syncing=refresh zoom-fill=video-fill zoom=video`,
  things: `bell-fill bell-slash=bell-off bell calendar confetti curly=braces cursor=pointer key lightbulb-fill=bulb-fill
    lightbulb=bulb magic_wand=wand microphone-stage=microphone-2 moon-fill moon palette pen=pencil
    rocket_launch=rocket ticket video`,
  control: `pause=player-pause play=player-play stop=player-stop`,
  "sidebar-scenes": `preview=align-left`,
  snapshots: `archive branch=git-branch current=circle-dot lock mark-changes=highlight merge=git-merge
    next=player-track-next past=history previous=player-track-prev stop-mark-changes=highlight-off unlock=lock-open`,
  logo: `apple=brand-apple google=brand-google`,
  caret: `double-left=chevrons-left double-right=chevrons-right down-bold=chevron-down down=caret-down-fill
    left-bold=chevron-left left=caret-left-fill right-bold=chevron-right right=chevron-right up-bold=chevron-up
    up=caret-up-fill`,
  notes: `import=file-import`,
  page: `bolt close-comments=message-circle-x feedback=message-report keyboard open=external-link outline=list-tree
    search settings`,
  cards: `comment=message-circle image=photo list-bold=list no-color=circle-off note`,
  "sidebar-status": `deadline=calendar-due`,
  merge: `comments=message-circle flag thumbs-down=thumb-down thumbs-up-fill=thumb-up-fill thumbs-up=thumb-up`,
  elements: `action=align-left alternate=switch-horizontal beat=square-rounded character=user custom=puzzle
    dialogue=message dual=columns-2 end_act=flag-3 general=align-left-justified heading-1=h-1 heading-2=h-2 heading-3=h-3
    heading-4=h-4 image=photo list-check=list-check list-numbered=list-numbers list parens=parentheses quote=blockquote
    scene=movie text=typography shot=camera transition=transition-right start_act=flag`,
  format: `align-left align-center align-right indent-decrease indent-increase
    redo=arrow-forward-up b=bold clipboard footnote=asterisk i=italic u=underline s=strikethrough
    upper-case=letter-case-upper highlight text-color link unlink copy cut comment=message-circle-plus`,
  schedule: `print-view=printer`,
  weather: `clear=sun partly-cloudy=haze cloudy=cloud fog=cloud-fog rain=cloud-rain snow=cloud-snow thunderstorm=cloud-storm`,
  designer: `left=align-left center=align-center right=align-right letter=letter-a note=article two-columns=columns-2
    three-columns=columns-3 spacer=arrows-vertical`,
} as const;

/** The outline set, `:phosphor/…`. */
export const outlines = `app-window arrow-bend-right-up=corner-right-up arrow-bend-right-down=corner-right-down
  arrow-bend-up-left=corner-up-left arrow-counter-clockwise=rotate-2 arrow-left arrows-horizontal
  arrows-merge=arrow-merge arrows-in-cardinal=arrows-minimize arrows-in-line-horizontal=arrow-autofit-content
  arrows-out-line-vertical=arrow-autofit-height arrows-out=arrows-maximize arrow-right arrow-up-right
  arrows-clockwise=refresh article-ny-times=news bird=feather books brackets-square=brackets broom=brush
  buildings camera-plus calendar calendar-blank=calendar-event calendar-plus camera caret-double-left=chevrons-left
  caret-double-right=chevrons-right caret-down=chevron-down caret-left=chevron-left caret-right=chevron-right
  caret-up=chevron-up chats-circle=messages chalkboard-teacher=chalkboard-teacher check check-circle=circle-check circle
  circle-dashed clock clock-counter-clockwise=history cloud cloud-slash=cloud-off cloud-arrow-up=cloud-upload
  columns columns-plus-right=column-insert-right confetti copy copy-simple=copy circle-notch=loader-2
  crosshair=crosshair dot=point-fill dots-six-vertical=grip-vertical dots-three=dots download-simple=download
  exclamation-mark export=upload eye eye-closed fast-forward=player-track-next feather files flag flashlight=bulb
  file file-arrow-up=file-upload file-magnifying-glass=file-search file-pdf=file-type-pdf file-text film-slate=movie
  film-strip=photo-video fire-simple=flame folder folder-minus folder-open folder-plus funnel-simple=filter-2 gauge
  gear-six=settings gender-female gender-intersex=gender-bigender gender-male gift globe=world hard-drives=server image=photo
  images-square=library-photo info=info-circle keyboard lightbulb=bulb link-simple=link list=menu-2 list-bullets=list
  list-magnifying-glass=list-search magnifying-glass-plus=zoom-in magnifying-glass-minus=zoom-out list-plus=playlist-add lock-simple=lock magnifying-glass=search martini=glass-cocktail
  minus moon map-pin notebook number-square-one=square-number-1 note-pencil=edit paint-roller=paint palette
  paperclip paper-plane-right=send package paragraph=pilcrow pause=player-pause person-simple-run=run play=player-play
  plus plus-minus=plus-minus printer prohibit=ban push-pin=pin question-mark question=help quotes=quote rabbit
  rectangle-dashed=marquee-2 recycle robot rocket-launch=rocket rows=layout-rows scissors share-fat=arrow-forward-up
  share-network=share skip-back=player-skip-back skip-forward=player-skip-forward sliders-horizontal=adjustments-horizontal
  snowflake sparkle=sparkles speaker-simple-high=volume split-vertical=arrows-split-2 subtract=layers-subtract
  stop=player-stop squares-four=layout-grid swatches=color-swatch stack-overflow-logo=brand-stackoverflow stack=stack-2
  stack-plus=stack-push star star-four=sparkle sun table tag text-t=typography textbox=forms thumbs-up=thumb-up trash
  translate=language tray-arrow-down=inbox tshirt=shirt truck unite=layers-union user users user-sound=user-bolt
  user-switch=user-share users-three=users-group upload-simple=upload video-camera=video x`;
