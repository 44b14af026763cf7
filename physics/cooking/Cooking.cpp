#include "physics/cooking/Cooking.h"
