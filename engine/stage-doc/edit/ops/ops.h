// One function for each operation, grouped by the file that contains it.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// project.cpp
EditResult run_command(CommandContext& context, const command::SetProject& command);
EditResult run_command(CommandContext& context, const command::SetOptics& command);
EditResult run_command(CommandContext& context, const command::AddFont& command);
EditResult run_command(CommandContext& context, const command::RemoveFont& command);
EditResult run_command(CommandContext& context, const command::AddMedia& command);
EditResult run_command(CommandContext& context, const command::SetMediaPath& command);
EditResult run_command(CommandContext& context, const command::RemoveMedia& command);

// scenes.cpp
EditResult run_command(CommandContext& context, const command::AddScene& command);
EditResult run_command(CommandContext& context, const command::DuplicateScene& command);
EditResult run_command(CommandContext& context, const command::MoveScene& command);
EditResult run_command(CommandContext& context, const command::ResizeScene& command);
EditResult run_command(CommandContext& context, const command::RemoveScene& command);
EditResult run_command(CommandContext& context, const command::RenameScene& command);
EditResult run_command(CommandContext& context, const command::SetSceneArtboard& command);

// artboards.cpp
EditResult run_command(CommandContext& context, const command::AddArtboard& command);
EditResult run_command(CommandContext& context, const command::SetArtboard& command);
EditResult run_command(CommandContext& context, const command::RemoveArtboard& command);

// layers.cpp
EditResult run_command(CommandContext& context, const command::AddLayer& command);
EditResult run_command(CommandContext& context, const command::DuplicateLayer& command);
EditResult run_command(CommandContext& context, const command::RemoveLayer& command);

// layer_settings.cpp
EditResult run_command(CommandContext& context, const command::SetLayer& command);
EditResult run_command(CommandContext& context, const command::SetLocked& command);
EditResult run_command(CommandContext& context, const command::SetLayerRange& command);
EditResult run_command(CommandContext& context, const command::ReorderLayer& command);
EditResult run_command(CommandContext& context, const command::SetParent& command);
EditResult run_command(CommandContext& context, const command::SetMask& command);
EditResult run_command(CommandContext& context, const command::SetShape& command);
EditResult run_command(CommandContext& context, const command::SetLayerMedia& command);
EditResult run_command(CommandContext& context, const command::SetLayerArtboard& command);

// parts.cpp
EditResult run_command(CommandContext& context, const command::AddPart& command);
EditResult run_command(CommandContext& context, const command::RemovePart& command);
EditResult run_command(CommandContext& context, const command::MovePart& command);
EditResult run_command(CommandContext& context, const command::DuplicatePart& command);
EditResult run_command(CommandContext& context, const command::SetPart& command);

// props.cpp
EditResult run_command(CommandContext& context, const command::SetProp& command);
EditResult run_command(CommandContext& context, const command::ResetProp& command);
EditResult run_command(CommandContext& context, const command::SetTextStyles& command);

// keys.cpp
EditResult run_command(CommandContext& context, const command::SetKey& command);
EditResult run_command(CommandContext& context, const command::RemoveKey& command);
EditResult run_command(CommandContext& context, const command::MoveKey& command);
EditResult run_command(CommandContext& context, const command::SetKeyInterp& command);
EditResult run_command(CommandContext& context, const command::SetKeyTangent& command);

// channels.cpp
EditResult run_command(CommandContext& context, const command::SetChannel& command);
EditResult run_command(CommandContext& context, const command::ClearChannel& command);
EditResult run_command(CommandContext& context, const command::PasteKeys& command);

// alignment.cpp
EditResult run_command(CommandContext& context, const command::AlignLayers& command);

// key_import.cpp
EditResult run_command(CommandContext& context, const command::ImportKeys& command);

// vertices.cpp
EditResult run_command(CommandContext& context, const command::EditVertex& command);

// annotations.cpp
EditResult run_command(CommandContext& context, const command::Annotate& command);

}  // namespace stage
