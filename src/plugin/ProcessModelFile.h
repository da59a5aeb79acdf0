/// The walk over the product tree: a node for each occurrence, and below it one for each item.
#pragma once

class QvModelFile;
class QvNuvoCascadedAttributes;

/// Fills the current scene.  The root nodes are scaled by `scale`, unless that is 0.  `unitKnown`
/// becomes true when an occurrence states its unit.
void ProcessModelFile(const QvModelFile& modelFile, const QvNuvoCascadedAttributes& attributes,
                      double scale, bool& unitKnown);
