# File dialogs, tray and notifications of Windows. One JSON message a line: {id, name, params} comes in,
# {id, result} or {id, error} goes out, and {event, ...}.
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
$utf8 = New-Object System.Text.UTF8Encoding $false
$reader = New-Object System.IO.StreamReader ([Console]::OpenStandardInput()), $utf8
$writer = New-Object System.IO.StreamWriter ([Console]::OpenStandardOutput()), $utf8
$writer.AutoFlush = $true
$script:tray = $null
$script:notice = 0

function Tell($message) { $writer.WriteLine((ConvertTo-Json $message -Compress -Depth 5)) }

# Dialogs need an owner window on top, or else they may open behind other windows.
function New-TopOwner { New-Object System.Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false } }

function Show-Dialog($p) {
  if ($p.kind -eq 'folder') {
    $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
    $dialog.Description = $p.title
    $dialog.SelectedPath = $p.folder
  } else {
    if ($p.kind -eq 'save') { $dialog = New-Object System.Windows.Forms.SaveFileDialog }
    else { $dialog = New-Object System.Windows.Forms.OpenFileDialog; $dialog.Multiselect = $p.kind -eq 'files' }
    if ($p.title) { $dialog.Title = $p.title }
    $dialog.InitialDirectory = $p.folder
    $dialog.FileName = $p.name
    $dialog.Filter = (@($p.filters) | ForEach-Object {
      $_.name + '|' + ((@($_.extensions) | ForEach-Object { if ($_ -eq '*') { '*.*' } else { "*.$_" } }) -join ';')
    }) -join '|'
  }
  $owner = New-TopOwner
  $answer = $dialog.ShowDialog($owner)
  $owner.Dispose()
  if ($answer -ne 'OK') { return }
  if ($p.kind -eq 'folder') { return $dialog.SelectedPath }
  return $dialog.FileNames
}

function Set-Tray($p) {
  if ($script:tray) { $script:tray.Visible = $false; $script:tray.Dispose(); $script:tray = $null }
  if (-not $p) { return }
  $icon = New-Object System.Windows.Forms.NotifyIcon
  if ($p.icon -like '*.ico') { $icon.Icon = New-Object System.Drawing.Icon $p.icon }
  else { $icon.Icon = [System.Drawing.Icon]::FromHandle((New-Object System.Drawing.Bitmap $p.icon).GetHicon()) }
  $icon.Text = $p.tooltip
  $menu = New-Object System.Windows.Forms.ContextMenuStrip
  foreach ($entry in $p.entries) {
    $item = $menu.Items.Add($entry.label)
    $item.Tag = $entry.id
    $item.add_Click({ param($sender) Tell @{ event = 'trayChoice'; id = $sender.Tag } })
  }
  $icon.ContextMenuStrip = $menu
  $icon.add_MouseClick({ param($sender, $e) if ($e.Button -eq 'Left') { Tell @{ event = 'trayClick' } } })
  $icon.add_BalloonTipClicked({ Tell @{ event = 'noticeClick'; id = $script:notice } })
  $icon.Visible = $true
  $script:tray = $icon
}

# Returns when the user has closed the box, because the box cannot outlive this script.
function Show-Message($p) {
  $owner = New-TopOwner
  [void][System.Windows.Forms.MessageBox]::Show($owner, "$($p.title)`n`n$($p.text)", $p.appName, 'OK', 'Error')
  $owner.Dispose()
}

function Show-Notice($p) {
  if (-not $script:tray) { throw 'notifications need the tray icon' }
  $script:notice = $p.id
  $script:tray.ShowBalloonTip(10000, $p.title, $p.text, 'None')
}

function Answer($line) {
  $call = ConvertFrom-Json $line
  try {
    # The cast keeps a list of one path or none: PowerShell would turn it into a string or null.
    if ($call.name -eq 'dialog') {
      Tell @{ id = $call.id; result = [string[]]@(Show-Dialog $call.params) }
      return
    }
    $result = switch ($call.name) {
      'message' { Show-Message $call.params }
      'setTray' { Set-Tray $call.params }
      'isTrayShown' { [bool]$script:tray }
      'notify' { Show-Notice $call.params }
    }
    Tell @{ id = $call.id; result = $result }
  } catch { Tell @{ id = $call.id; error = $_.Exception.Message } }
}

# A timer polls the input, because dialogs and tray need this thread for their events.
$script:next = $reader.ReadLineAsync()
$timer = New-Object System.Windows.Forms.Timer -Property @{ Interval = 30 }
$timer.add_Tick({
  if (-not $script:next.IsCompleted) { return }
  $line = $script:next.Result
  if ($null -eq $line) { Set-Tray $null; [System.Windows.Forms.Application]::Exit(); return }
  $script:next = $reader.ReadLineAsync()
  Answer $line
})
$timer.Start()
[System.Windows.Forms.Application]::Run()
