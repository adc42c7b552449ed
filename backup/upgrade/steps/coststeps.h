#pragma once

class TConversionRun;

// What purchases did to the costs of articles.
namespace Upgrade {

void OrderFormerCosts(TConversionRun &run);

}  // namespace Upgrade
