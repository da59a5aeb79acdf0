/// The walk over the product tree: a node for each occurrence, and below it one for each item.
#pragma once

class QvModelFile;
class QvNuvoCascadedAttributes;

/// Fills the current scene.  The root nodes are scaled by `scale`, unless that is 0.
void ProcessModelFile(const QvModelFile& modelFile, const QvNuvoCascadedAttributes& attributes,
                      double scale);
